import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { pickRowStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  icon: IconName;
  /** Screen readers say this before the title. */
  label?: string;
  title: string;
  detail?: string;
  /** Nothing is chosen yet, and the title says what to choose. */
  isEmpty?: boolean;
  /** For a row that opens something below it */
  isOpen?: boolean;
  onPress: () => void;
}

/** A value of the form that is chosen, not typed */
export function FormRow({ icon, label, title, detail, isEmpty, isOpen, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      aria-label={label && [label, title, detail].filter(Boolean).join(', ')}
      aria-expanded={isOpen}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon name={icon} size={22} color={isEmpty ? styles.empty.color : styles.title.color} />
      <View style={styles.words}>
        <Text numberOfLines={1} style={[styles.title, isEmpty && styles.empty]}>
          {title}
        </Text>
        {detail ? (
          <Text numberOfLines={1} style={styles.detail}>
            {detail}
          </Text>
        ) : null}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { ...pickRowStyle, borderColor: colors.borderStrong },
    pressed: { opacity: 0.5 },
    words: { flex: 1 },
    title: textStyles(colors).label,
    empty: textStyles(colors).quiet,
    detail: textStyles(colors).hint,
  });
