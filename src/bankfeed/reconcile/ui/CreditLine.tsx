import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { boldText } from '@/app/ui/theme';
import { amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import type { StatementCredit } from '../../../../supabase/functions/_shared/bank/types';
import { dayText } from '../reviewTexts';

export function CreditLine({ credit }: { credit: StatementCredit }) {
  const description = credit.description || t('invoices.reconcileNoDescription');
  return (
    <Text numberOfLines={2} style={useTextStyles().body}>
      <Text style={boldText(16)}>{amountWithCents(credit.amount)}</Text>
      {`  ${dayText(credit.date)} · ${description}`}
    </Text>
  );
}
