import { Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { boldText, Colors, Spacing } from '@/app/ui/theme';

interface Props {
  label: string;
  /** Undefined if the button isn't one of several choices. */
  selected?: boolean;
  tight?: boolean;
  onPress: () => void;
}

/** Looks slimmer than its tap area. */
export const Pill = ({ label, selected, tight, onPress }: Props) => (
  <Pressable
    role="button"
    {...(selected !== undefined && chosenState(selected))}
    onPress={onPress}
    style={({ pressed }) => [styles.target, pressed && styles.pressed]}
  >
    <View
      style={[
        styles.pill,
        tight && styles.tight,
        selected === undefined && styles.outlined,
        selected && styles.selected,
      ]}
    >
      <Text numberOfLines={1} style={[styles.label, selected && styles.selectedLabel]}>
        {label}
      </Text>
    </View>
  </Pressable>
);

const styles = StyleSheet.create({
  target: { flexShrink: 1, minWidth: 48, minHeight: 48, justifyContent: 'center' },
  pressed: { opacity: 0.5 },
  pill: {
    minHeight: 38,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: 19,
    backgroundColor: Colors.bgSecondary,
  },
  tight: { paddingHorizontal: Spacing.sm },
  outlined: { borderColor: Colors.borderStrong, backgroundColor: Colors.bgCard },
  selected: { backgroundColor: Colors.black },
  label: { ...boldText(15), color: Colors.textPrimary },
  selectedLabel: { color: Colors.white },
});
