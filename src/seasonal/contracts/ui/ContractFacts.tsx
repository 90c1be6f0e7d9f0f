import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { panel } from '@/app/ui/panel';
import { t } from '@/i18n/messages';
import { stateContractRule } from '../../../../supabase/functions/_shared/contracts/stateRules';
import type { Contract } from '../contractRow';
import { civilDateLabel, contractDate } from '../labels';
import { signedText } from './viewerTexts';

interface Props {
  contract: Contract;
}

/** How the client accepted, and until when they can cancel. */
export function Evidence({ contract }: Props) {
  const { hint } = useTextStyles();
  const { cooling_off_deadline, signed_ip, signed_user_agent } = contract;
  return (
    <Box>
      <Text style={hint}>{signedText(contract)}</Text>
      {cooling_off_deadline ? (
        <Text style={hint}>
          {t('contracts.coolingOffUntil', { date: civilDateLabel(cooling_off_deadline) })}
        </Text>
      ) : null}
      <Text style={hint}>
        {t('contracts.evidenceNetwork', { ip: signed_ip || t('contracts.notRecorded') })}
      </Text>
      {signed_user_agent ? (
        <Text numberOfLines={2} style={hint}>
          {signed_user_agent}
        </Text>
      ) : null}
      <Text style={hint}>
        {t(refundsInCalendarDays(contract) ? 'contracts.billingNotHeldCalendar' : 'contracts.billingNotHeld')}
      </Text>
    </Box>
  );
}

/** When service ends, and what the business owes a client who cancelled. */
export function Cancellation({ contract }: Props) {
  const { hint } = useTextStyles();
  const { cancelled_by, cancelled_at, effective_end_date } = contract;
  if (cancelled_by !== 'client') {
    return (
      <Box>
        <Text style={hint}>
          {t('contracts.cancelledLine', { date: contractDate(effective_end_date ?? cancelled_at) })}
        </Text>
      </Box>
    );
  }
  return (
    <Box>
      <Text style={hint}>{t('contracts.clientCancelledLine', { date: contractDate(cancelled_at) })}</Text>
      <Text style={hint}>
        {t(refundsInCalendarDays(contract) ? 'contracts.refundReminderCalendar' : 'contracts.refundReminder')}
      </Text>
    </Box>
  );
}

/** The law of the client's state decides how long a refund may take. */
const refundsInCalendarDays = ({ terms }: Contract): boolean =>
  stateContractRule(terms?.client?.state).refundCalendarDays !== null;

export function Box({ children }: { children: ReactNode }) {
  const styles = useThemedStyles(makeStyles);
  return <View style={styles.box}>{children}</View>;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: { ...panel(colors), gap: Spacing.sm },
  });
