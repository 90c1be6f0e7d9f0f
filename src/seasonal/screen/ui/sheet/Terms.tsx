import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { money } from '@/core/money';
import { frequencyLabel, t } from '@/i18n/messages';
import { shortDate } from '../../../format';
import type { AutoPayState, SeasonalAgreement } from '../../../types';
import { FigureTiles } from '../FigureTiles';
import { isAgreed, isRunning } from '../stages';
import { Line, Panel } from './Panel';

/** What the client pays, and for what. */
export function Terms({ agreement }: { agreement: SeasonalAgreement }) {
  const { hint } = useTextStyles();
  const { monthlyAmountCents, seasonTotalCents, totalPayments, startDate, endDate, autoPay } = agreement;
  const billingDay = t(agreement.billingDay === 15 ? 'seasonals.day15' : 'seasonals.day1');
  const lastBillCents = Math.max(0, seasonTotalCents - monthlyAmountCents * (totalPayments - 1));
  return (
    <>
      <FigureTiles
        figures={[
          [t('seasonals.eachMonth'), money(monthlyAmountCents)],
          [t('seasonals.seasonTotal'), money(seasonTotalCents)],
        ]}
      />
      <Panel title={t(isAgreed(agreement) ? 'seasonals.agreedTerms' : 'seasonals.offeredTerms')}>
        <Line
          label={t('seasonals.perVisit')}
          value={`${money(agreement.visitPriceCents)} × ${agreement.totalVisits}`}
        />
        <Line label={t('seasonals.howOften')} value={frequencyLabel(agreement.frequency)} />
        <Line
          label={t('seasonals.runs')}
          value={endDate ? `${shortDate(startDate)} – ${shortDate(endDate)}` : shortDate(startDate)}
        />
        <Line
          label={t('seasonals.billsOn')}
          value={t('seasonals.billsOnValue', { day: billingDay, count: totalPayments })}
        />
        {totalPayments > 1 && lastBillCents !== monthlyAmountCents ? (
          <Line label={t('seasonals.lastBill')} value={money(lastBillCents)} />
        ) : null}
        {isRunning(agreement) ? (
          <>
            <Line label={t('seasonals.payment')} value={paymentText(autoPay)} />
            {autoPay === 'on' ? null : (
              <Text style={hint}>
                {t(autoPay === 'over_limit' ? 'seasonals.autoPayOverLimit' : 'seasonals.autoPayHint')}
              </Text>
            )}
          </>
        ) : null}
      </Panel>
    </>
  );
}

function paymentText(autoPay: AutoPayState | null): string {
  if (autoPay === 'on') return t('seasonals.payAutoPayLong');
  return t(autoPay === 'paused' ? 'seasonals.payAutoPayPaused' : 'seasonals.payPayNowLong');
}
