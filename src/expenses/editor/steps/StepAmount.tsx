import { StyleSheet, Text, TextInput, View } from 'react-native';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { currencySymbol, withLatinDigits } from '@/core/money';
import { t } from '@/i18n/messages';
import { StepFooter } from '@/app/ui/StepFooter';
import { typedAmount } from '../form';
import { StepPage } from './StepPage';

interface Props {
  /** As typed. */
  amount: string;
  setAmount: (amount: string) => void;
  taxLabel: string;
  onNext: () => void;
  onBack: () => void;
}

export function StepAmount({ amount, setAmount, taxLabel, onNext, onBack }: Props) {
  const styles = useThemedStyles(makeStyles);
  const isValid = typedAmount(amount) > 0;
  const label = taxLabel || t('expenses.taxFallbackLabel');
  return (
    <StepPage
      title={t('expenses.howMuch')}
      hint={t('expenses.totalPaidHint', { label })}
      footer={<StepFooter isDisabled={!isValid} onBack={onBack} onNext={onNext} />}
    >
      <View style={styles.row}>
        <Text style={styles.figure}>{currencySymbol()}</Text>
        <TextInput
          aria-label={t('expenses.howMuch')}
          autoFocus
          inputMode="decimal"
          returnKeyType="next"
          placeholder="0.00"
          placeholderTextColor={styles.placeholder.color}
          value={amount}
          onChangeText={(text) => setAmount(withLatinDigits(text))}
          onSubmitEditing={() => isValid && onNext()}
          style={[styles.figure, styles.field]}
        />
      </View>
    </StepPage>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      borderBottomWidth: 2,
      borderBottomColor: colors.textPrimary,
    },
    figure: { ...boldText(40), color: colors.textPrimary },
    field: {
      flex: 1,
      minWidth: 0, // else a browser's field is wider than the phone
      minHeight: 64,
      // The line under the amount replaces the browser's outline.
      outlineStyle: 'solid',
      outlineWidth: 0,
    },
    placeholder: { color: colors.textSecondary },
  });
