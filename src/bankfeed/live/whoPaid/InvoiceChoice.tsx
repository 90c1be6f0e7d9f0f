/*
 * Draws an invoice as a row that can be pressed, acting as a radio button or, if several can be
 * chosen together, as a checkbox. The parent holds the choice: a press only calls `onPress`, and
 * the mark and border follow `isChosen`.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { ChoiceMark } from '@/app/ui/ChoiceMark';
import { useTextStyles } from '@/app/ui/textStyles';
import { pickRowStyle, useTheme } from '@/app/ui/theme';
import type { FeedInvoice } from '../../types';
import { invoiceNumberAndClient } from '../feedTexts';

interface Props {
  invoice: Pick<FeedInvoice, 'number' | 'clientName'>;
  /**
   * Each text is also its React key, so the details of one invoice must differ from each other.
   */
  details?: string[];
  /** It can be chosen together with others. */
  isOneOfSeveral?: boolean;
  isChosen: boolean;
  disabled?: boolean;
  onPress: () => void;
}

export function InvoiceChoice({ invoice, details = [], isOneOfSeveral, isChosen, disabled, onPress }: Props) {
  const texts = useTextStyles();
  const { primary, border } = useTheme();
  const role = isOneOfSeveral ? 'checkbox' : 'radio';
  // Starts the spoken label too, so a screen reader gets the whole row as one phrase: with the
  // detail "$95.00" it is "#601 · Kim Hale, $95.00".
  const title = invoiceNumberAndClient(invoice);
  return (
    <Pressable
      role={role}
      aria-label={[title, ...details].join(', ')}
      aria-checked={isChosen}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        { borderColor: isChosen ? primary : border },
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      <ChoiceMark role={role} isOn={isChosen} />
      <View style={styles.words}>
        <Text style={texts.label}>{title}</Text>
        {details.map((detail) => (
          <Text key={detail} style={texts.hint}>
            {detail}
          </Text>
        ))}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: pickRowStyle,
  words: { flex: 1, gap: 2 },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.4 },
});
