import { Pressable, StyleSheet, Text, View } from 'react-native';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props<Value> {
  /** What is chosen, for who can't see the words above. */
  label: string;
  choices: readonly (readonly [value: Value, label: string])[];
  chosen: Value;
  onChoose: (value: Value) => void;
  /** Begins the test id of each pill, which ends with its value. */
  testID?: string;
}

/** One of a few short choices, side by side. */
export function RadioPills<Value extends string>({ label, choices, chosen, onChoose, testID }: Props<Value>) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="radiogroup" aria-label={label} style={styles.row}>
      {choices.map(([value, text]) => {
        const isChosen = value === chosen;
        return (
          <Pressable
            key={value}
            role="radio"
            aria-checked={isChosen}
            onPress={() => onChoose(value)}
            testID={testID && `${testID}-${value}`}
            style={({ pressed }) => [styles.pill, isChosen && styles.chosen, pressed && styles.pressed]}
          >
            <Text style={[styles.label, isChosen && styles.chosenLabel]}>{text}</Text>
          </Pressable>
        );
      })}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
    pill: {
      flexGrow: 1,
      minHeight: 48,
      alignItems: 'center',
      justifyContent: 'center',
      paddingHorizontal: Spacing.md,
      borderRadius: 24,
      backgroundColor: colors.bgSecondary,
    },
    chosen: { backgroundColor: colors.textPrimary },
    pressed: { opacity: 0.5 },
    label: { ...boldText(15), color: colors.textPrimary },
    chosenLabel: { color: colors.bgCard },
  });
