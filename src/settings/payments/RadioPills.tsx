import { StyleSheet, View } from 'react-native';
import { Chip } from '@/app/ui/Chip';
import { Spacing } from '@/app/ui/theme';

interface Props<Value> {
  /** Tells screen readers what the choice is about. */
  label: string;
  choices: readonly (readonly [value: Value, label: string])[];
  chosen: Value;
  onChoose: (value: Value) => void;
  /** The first part of each pill's test id. The pill's value follows. */
  testID?: string;
}

/** One of a few short choices, side by side. */
export const RadioPills = <Value extends string>({
  label,
  choices,
  chosen,
  onChoose,
  testID,
}: Props<Value>) => (
  <View role="radiogroup" aria-label={label} style={styles.row}>
    {choices.map(([value, text]) => (
      <Chip
        key={value}
        isRadio
        fills
        label={text}
        selected={value === chosen}
        onPress={() => onChoose(value)}
        testID={testID && `${testID}-${value}`}
      />
    ))}
  </View>
);

const styles = StyleSheet.create({ row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm } });
