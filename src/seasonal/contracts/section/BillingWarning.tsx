import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t, type TextKey } from '@/i18n/messages';
import { stateContractRule } from '../../../../supabase/functions/_shared/contracts/stateRules';
import type { ContractPlanSeed } from '../../types';
import { type Contract, contractForPlan } from '../contractRow';

interface Props {
  /** The newest first. */
  contracts: Contract[];
  /** The client's season, or its offer. */
  plan: ContractPlanSeed | null;
  /** The state in the client's details, such as "OH". Used if the contract names none. */
  clientState?: string | null;
  /** Missing if AutoPay can't be paused here. */
  onPauseAutoPay?: () => Promise<void>;
}

/** Says what is left to do about the money after a signed contract was cancelled. */
export function BillingWarning({ contracts, plan, clientState, onPauseAutoPay }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [isPausing, whilePausing] = useBusy();
  const contract = contracts.find(({ status, signed_at }) => status === 'cancelled' && signed_at);
  if (!contract) return null;
  // An accepted offer has become a season, and the offer's contract belongs to that season.
  const isUnlinked = !contract.seasonal_plan_id && !contract.offer?.accepted_at;
  return (
    <View style={styles.warning}>
      <Text style={styles.text}>{t(warningFor(contract, clientState))}</Text>
      {plan && isUnlinked && contract.cancelled_by === 'client' && !contractForPlan(contracts, plan) ? (
        <Text style={styles.text}>{t('contracts.seasonStillBills', { service: plan.service_type })}</Text>
      ) : null}
      {onPauseAutoPay ? (
        <Button
          variant="quiet"
          label={t('contracts.pauseAutoPay')}
          disabled={isPausing}
          onPress={() => void whilePausing(onPauseAutoPay)}
        />
      ) : null}
    </View>
  );
}

function warningFor({ cancelled_by, terms }: Contract, clientState?: string | null): TextKey {
  if (cancelled_by !== 'client') return 'contracts.operatorCancelBillingWarning';
  return stateContractRule(terms?.client?.state || clientState).refundCalendarDays
    ? 'contracts.cancelBillingWarningCalendar'
    : 'contracts.cancelBillingWarning';
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    warning: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    text: { ...textStyles(colors).hint, color: colors.warningText },
  });
