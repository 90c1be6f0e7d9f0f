/*
 * Lays out the tax figures of one period, from profit and loss through income, expenses and
 * mileage to the tax owed. All amounts come ready-made from one `Snapshot`; the only sum done here
 * is the net tax in `TaxSummary`. Which sections and rows appear depends on the country's `cfg`,
 * on whether the business is registered, and on whether there are any expenses.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { FigureRow } from '@/app/ui/FigureRow';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { amountWithCents } from '@/core/money';
import { t, tPlural } from '@/i18n/messages';
import { getCurrencySymbol, taxName } from '@/i18n/tax';
import { MileageReportLine } from '@/mileage/MileageReportLine';
import { BasSummaryCard } from '../bas/BasSummaryCard';
import { ProfitLossSection } from '../pnl/ProfitLossSection';
import type { Snapshot } from './snapshotData';

interface Props {
  snapshot: Snapshot;
  /** Names the period. */
  label: string;
  /**
   * Passed on to the profit and loss section, the only one here that uses it.
   */
  exportDisabled: boolean;
  /**
   * Called when the user leaves through the mileage line, whose link leads to the trips.
   */
  onClose: () => void;
}

export function SnapshotFigures({ snapshot, label, exportDisabled, onClose }: Props) {
  // Range, profile and report must come from the same snapshot, or the sections that get only the
  // range would cover other days than the figures beside them.
  const { businessId, profile, startKey, endKey, report } = snapshot;
  const { isRegistered, country, cfg } = profile;
  const texts = useTextStyles();
  const money = (amount: number) => amountWithCents(amount, getCurrencySymbol(country));
  const tax = { tax: taxName(country) };
  const income = report.income.stats;
  const expenses = report.expenseStats;
  // Both are needed: a country where tax on purchases can be claimed back, and a registered
  // business. It decides the label of the expense total and whether the tax on purchases has a
  // row; the total itself is `totalExGst` either way.
  const reclaims = cfg.taxReclaimable && isRegistered;

  // The `revision` given to the BAS card is the number of jobs and expenses, so 3 jobs and 2
  // expenses give 5, and one more expense gives 6. The tax summary at the end is for registered
  // businesses outside Australia whose country has tax features.
  return (
    <View style={styles.figures}>
      <ProfitLossSection
        {...profile}
        report={report}
        periodLabel={label}
        range={{ startKey, endKey }}
        exportDisabled={exportDisabled}
      />
      <Section
        title={t('tax.incomeSectionHeader')}
        aside={
          <Badge
            label={t(isRegistered ? 'tax.taxRegBadge' : 'tax.noTaxBadge', tax)}
            tone={isRegistered ? 'success' : 'quiet'}
          />
        }
      >
        <FigureRow label={t('tax.totalIncomeEx', tax)} value={money(income.net)} />
        <FigureRow label={t('tax.taxCollected', tax)} value={money(income.gst)} />
        {income.provincialTax ? (
          <FigureRow
            label={t('tax.taxCollected', { tax: income.provincialTax.name })}
            value={money(income.provincialTax.amount)}
          />
        ) : null}
        <FigureRow label={t('tax.totalProcessingFees')} value={money(income.totalFees)} />
        <FigureRow label={t('tax.netIncomeReceived')} value={money(income.netReceived)} />
        <Text style={texts.hint}>
          {tPlural('tax.jobsThisPeriod', income.count)} ·{' '}
          {t('tax.grossAmount', { symbol: '', amount: money(income.gross) })}
        </Text>
      </Section>
      {expenses.count ? (
        <Section title={t('tax.expensesSectionHeader')}>
          <FigureRow
            label={reclaims ? t('tax.totalExpensesEx', tax) : t('tax.totalExpenses')}
            value={money(expenses.totalExGst)}
          />
          {reclaims ? (
            <FigureRow label={t('tax.taxPaidOnPurchases', tax)} value={money(expenses.gstPaid)} />
          ) : null}
          <Text style={texts.hint}>{tPlural('tax.expensesThisPeriod', expenses.count)}</Text>
        </Section>
      ) : null}
      <MileageReportLine
        linkToTrips
        country={country}
        startKey={startKey}
        endKey={endKey}
        onLeave={onClose}
      />
      <BasSummaryCard
        canLodge
        businessId={businessId}
        country={country}
        startKey={startKey}
        endKey={endKey}
        revision={income.count + expenses.count}
      />
      {isRegistered && country !== 'AU' && cfg.hasTaxFeatures ? <TaxSummary {...snapshot} /> : null}
    </View>
  );
}

/** The tax that the business owes on its sales. */
function TaxSummary({ profile, report }: Snapshot) {
  const { cfg, country } = profile;
  const texts = useTextStyles();
  const money = (amount: number) => amountWithCents(amount, getCurrencySymbol(country));
  const tax = { tax: taxName(country), prefix: '' };
  const { gst } = report.income.stats;
  const { gstPaid } = report.expenseStats;
  // With 100 collected and 130 paid on purchases, a country that lets tax be reclaimed gives -30,
  // a refund. Elsewhere the purchases don't count and the 100 is payable.
  const payable = cfg.taxReclaimable ? gst - gstPaid : gst;
  // Exactly zero is no refund, so the row keeps its normal tone. The hint about a refund also
  // needs a country where tax can be reclaimed.
  const isRefund = payable < 0;
  return (
    <Section title={cfg.taxSummaryTitle}>
      <FigureRow label={t('tax.taxCollectedRow', tax)} value={money(gst)} />
      {cfg.taxReclaimable ? (
        <FigureRow label={t('tax.taxPaidRow', tax)} value={`${gstPaid ? '-' : ''}${money(gstPaid)}`} />
      ) : null}
      <FigureRow
        label={t('tax.netTaxPayable', tax)}
        value={money(payable)}
        tone={isRefund ? 'good' : undefined}
      />
      {isRefund && cfg.taxReclaimable ? <Text style={texts.hint}>{t('tax.refundDue')}</Text> : null}
    </Section>
  );
}

/**
 * Uses no colours, so it can be built once instead of per theme.
 */
const styles = StyleSheet.create({ figures: { gap: Spacing.lg } });
