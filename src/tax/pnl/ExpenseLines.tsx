import { Pressable, StyleSheet, View } from 'react-native';
import { FigureRow } from '@/app/ui/FigureRow';
import { Icon } from '@/app/ui/Icon';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ProfitAndLoss } from '../types';
import { expenseLineLabel } from './statement';

interface Props {
  pnl: Pick<ProfitAndLoss, 'expensesTotal' | 'expenseLines' | 'grouped'>;
  money: (amount: number) => string;
  isOpen: boolean;
  onToggle?: () => void;
}

/** The total of the expenses. A tap shows a line for each category. */
export function ExpenseLines({ pnl, money, isOpen, onToggle }: Props) {
  const { textSecondary } = useTheme();
  const total = <FigureRow label={t('pnl.expenses')} value={money(-pnl.expensesTotal)} />;
  if (!onToggle) return total;
  return (
    <>
      <Pressable role="button" aria-expanded={isOpen} onPress={onToggle} style={styles.total}>
        <View style={styles.figures}>{total}</View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={textSecondary} />
      </Pressable>
      {isOpen
        ? pnl.expenseLines.map(({ key, raw, amount }) => (
            <View key={key} style={styles.line}>
              <FigureRow label={expenseLineLabel(key, raw, pnl.grouped)} value={money(-amount)} />
            </View>
          ))
        : null}
    </>
  );
}

const styles = StyleSheet.create({
  total: {
    minHeight: 48, // for a thumb
    marginVertical: -Spacing.sm, // or the row would stand apart from the others
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.xs,
  },
  figures: { flex: 1 },
  line: { paddingLeft: Spacing.md },
});
