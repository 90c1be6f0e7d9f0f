import { useMemo, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { TitledScreen } from '@/app/header/TitledScreen';
import { TAX_REPORT_ENABLED } from '@/app/menu/switches';
import { Button } from '@/app/ui/Button';
import { FormWithErrors, InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView, type ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { RetryRow } from '@/app/ui/RetryRow';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getCachedBusinessId, isOffice } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { AccountantSection } from './AccountantSection';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { isMileageCountry } from '@/utils/mileage/country';
import { BasSummaryCard } from './bas/BasSummaryCard';
import { profitAndLossOf } from './pnl/statement';
import { ExportSheet } from './report/ExportSheet';
import { type ExportKind, exportReport } from './report/exportReport';
import { MileagePanel } from './report/MileagePanel';
import { CustomDates, PeriodChoice, periodName } from './report/PeriodChoice';
import { daysInWords, type ReportPeriod } from './report/periodRange';
import { ReportFigures } from './report/ReportFigures';
import { useTaxReport } from './report/useTaxReport';
import { TaxSetAsideCard } from './setAsideCard/TaxSetAsideCard';

/** A period's income, expenses and taxes, with files for the accountant. */
export function TaxScreen() {
  const { seeFinances } = useOfficePermissions();
  return (
    <TitledScreen titleKey="phase7.tax">
      {TAX_REPORT_ENABLED && seeFinances ? (
        <TaxReport />
      ) : (
        <Refusal text={t(TAX_REPORT_ENABLED ? 'phase7.noFinanceAccess' : 'phase7.taxUnavailable')} />
      )}
    </TitledScreen>
  );
}

const Refusal = ({ text }: { text: string }) => (
  <SettingsGroup padded style={styles.refusal}>
    <Text style={useTextStyles().body}>{text}</Text>
  </SettingsGroup>
);

function TaxReport() {
  const texts = useTextStyles();
  const { seePay, seeFinances } = useOfficePermissions();
  const [period, setPeriod] = useState<ReportPeriod>('this_year');
  const [first, setFirst] = useState('');
  const [last, setLast] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const [sheet, setSheet] = useState<'export' | 'accountant' | null>(null);
  const [exportError, setExportError] = useState('');
  const [isExporting, whileExporting] = useBusy();
  const { shown, days, profile, isLoading, failure, retry, revision } = useTaxReport(period, first, last);
  const pnl = useMemo(() => shown && profitAndLossOf(shown.report, shown.profile, true), [shown]);
  const Failed = shown ? RetryRow : LoadFailed;
  const businessId = getCachedBusinessId();
  const page = useRef<ScrollHandle>(null);
  const { bottom } = useSafeAreaInsets();

  const share = (kind: ExportKind) =>
    whileExporting(async () => {
      if (!shown || !pnl) return;
      setExportError('');
      await exportReport(kind, shown, pnl, periodName(period)).catch(() =>
        setExportError(t('phase7.exportFailed')),
      );
    });

  return (
    <KeyboardSafeScrollView
      ref={page}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[styles.body, { paddingBottom: bottom + Spacing.md }]}
    >
      <PeriodChoice period={period} days={days && daysInWords(days, profile?.country)} onChoose={setPeriod} />
      {period === 'custom' ? (
        <CustomDates first={first} last={last} onFirst={setFirst} onLast={setLast} />
      ) : null}
      <Text style={texts.hint}>{t('phase7.taxReadOnly')}</Text>
      {isLoading ? <ActivityIndicator aria-label={t('common.loading')} /> : null}
      {failure ? <Failed message={failure} onRetry={retry} /> : null}
      {shown && pnl ? (
        <ReportFigures
          loaded={shown}
          pnl={pnl}
          seePay={seePay}
          isOpen={isOpen}
          onToggleExpenses={() => setIsOpen(!isOpen)}
        />
      ) : null}
      {shown?.profile.country === 'AU' && shown.profile.isRegistered && businessId ? (
        <BasSummaryCard
          {...shown.range}
          businessId={businessId}
          country="AU"
          canLodge={seeFinances}
          revision={revision}
        />
      ) : null}
      {seePay ? <TaxSetAsideCard visible /> : null}
      {isMileageCountry(profile?.country) ? <MileagePanel {...days} revision={revision} /> : null}
      <View style={styles.actions}>
        <Button
          variant="quiet"
          label={t('phase7.inviteAccountant')}
          onPress={() => setSheet('accountant')}
          style={styles.action}
        />
        <Button
          label={t('phase7.export')}
          busy={isExporting}
          disabled={!shown}
          onPress={() => setSheet('export')}
          style={styles.action}
        />
      </View>
      {/* Below the last button, so it would stay out of sight. */}
      <FormWithErrors value={page}>
        <InlineError message={exportError} />
      </FormWithErrors>

      <ExportSheet
        visible={sheet === 'export'}
        onClose={() => setSheet(null)}
        onChosen={(kind) => void share(kind)}
      />
      <Sheet
        keyboardAware
        visible={sheet === 'accountant'}
        title={t('phase7.inviteAccountant')}
        onClose={() => setSheet(null)}
      >
        {isOffice() ? <Text style={texts.body}>{t('phase7.ownerInvites')}</Text> : <AccountantSection />}
      </Sheet>
    </KeyboardSafeScrollView>
  );
}

const styles = StyleSheet.create({
  refusal: { margin: Spacing.md },
  body: { gap: Spacing.md, padding: Spacing.md },
  actions: { flexDirection: 'row', gap: Spacing.sm },
  action: { flex: 1 },
});
