import { useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { PageSheet } from '@/app/ui/PageSheet';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { boldText, Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { currentBusinessId, getCachedCountry } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { getCurrentQuarter } from '../periods';
import { ReportLedgerWarning } from '../pnl/ReportLedgerWarning';
import { canOpenTaxSnapshot } from '../snapshotPermission';
import { PeriodPicker } from './PeriodPicker';
import { exportIncome, loadSnapshot } from './snapshotData';
import { SnapshotFigures } from './SnapshotFigures';
import { periodLabel, type SnapshotPeriod } from './snapshotPeriods';

interface Props {
  visible: boolean;
  onClose: () => void;
}

/** A period's income, expenses and tax, for members who may see them. */
export function TaxSnapshotModal({ visible, onClose }: Props) {
  // Renders again when the member's rights change.
  useOfficePermissions();
  return (
    <PageSheet visible={visible && canOpenTaxSnapshot()} title={t('tax.reportsTitle')} onClose={onClose}>
      <TaxSnapshot onClose={onClose} />
    </PageSheet>
  );
}

function TaxSnapshot({ onClose }: Pick<Props, 'onClose'>) {
  const businessId = currentBusinessId();
  const texts = useTextStyles();
  const [chosen, setChosen] = useState<SnapshotPeriod>();
  const [isExporting, whileExporting] = useBusy();
  const [exportMessage, setExportMessage] = useState('');
  const { data, latest, failure, reload } = useLoad(
    (isCurrent) => loadSnapshot(businessId, chosen, isCurrent),
    [businessId, chosen],
  );

  const shown = data ?? latest;
  const { country = getCachedCountry(), cfg = getTaxConfig(country) } = shown?.profile ?? {};
  const selected = chosen ?? shown?.period ?? getCurrentQuarter(cfg.fyStartMonth);
  const labelOf = (period: SnapshotPeriod) => periodLabel(period, cfg.fyStartMonth, country);

  function select(period: SnapshotPeriod): void {
    if (period === selected) return;
    setExportMessage('');
    setChosen(period);
  }

  return (
    <>
      <ScrollView contentContainerStyle={styles.body}>
        <PeriodPicker selected={selected} labelOf={labelOf} onSelect={select} />
        <Text style={texts.hint}>
          {t('tax.disclaimerBefore')} <Text style={styles.strong}>{t('tax.incomeReceivedLabel')}</Text>{' '}
          {t(shown?.report.ledgerUnavailable ? 'tax.disclaimerLiveAfter' : 'tax.disclaimerAfter')}
        </Text>
        {failure ? (
          <RetryRow
            // The error code for a period with too many records
            message={t(failure === 'report_incomplete' ? 'tax.reportIncomplete' : 'tax.loadFailed')}
            onRetry={reload}
          />
        ) : null}
        {data?.report.ledgerUnavailable ? (
          <ReportLedgerWarning periodHasRefunds={data.report.periodHasRefunds} />
        ) : null}
        {shown && !data ? (
          <Text style={texts.hint}>
            {t('tax.previousFigures')}
            {'\n'}
            {labelOf(shown.period)}
          </Text>
        ) : null}
        {data || failure ? null : <ActivityIndicator aria-label={t('common.loading')} />}
        {shown ? (
          <SnapshotFigures
            snapshot={shown}
            label={labelOf(shown.period)}
            exportDisabled={!data}
            onClose={onClose}
          />
        ) : null}
      </ScrollView>
      <View style={styles.footer}>
        <InlineError variant="banner" message={exportMessage} />
        <Button
          icon="download-outline"
          label={t('tax.exportIncomeCsv')}
          busy={isExporting}
          disabled={!data}
          onPress={() =>
            data &&
            whileExporting(async () => {
              setExportMessage('');
              setExportMessage(await exportIncome(data));
            })
          }
        />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  body: { gap: Spacing.md, padding: Spacing.md },
  strong: boldText(14),
  footer: { gap: Spacing.sm, paddingHorizontal: Spacing.md, paddingTop: Spacing.sm },
});
