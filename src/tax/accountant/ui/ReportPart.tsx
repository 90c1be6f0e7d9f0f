import { useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Spacing } from '@/app/ui/theme';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { t, type TextKey } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { BasSummaryCard } from '../../bas/BasSummaryCard';
import { ProfitLossSection } from '../../pnl/ProfitLossSection';
import { profitAndLossOf } from '../../pnl/statement';
import { type ExportKind, exportReport } from '../../report/exportReport';
import { hasTaxFigures, TaxFigures } from '../../report/ReportFigures';
import type { LoadedReport } from '../../report/useTaxReport';
import { useIsWide } from './useIsWide';

/** The statement of profit and loss has its own buttons. */
const FILES: [Exclude<ExportKind, 'pnl'>, TextKey][] = [
  ['income', 'books.incomeFile'],
  ['expenses', 'books.expensesFile'],
  ['invoices', 'books.invoicesFile'],
];

interface Props {
  loaded: LoadedReport;
  /** The owner's name, if the business has none. */
  businessName: string;
  periodLabel: string;
  revision: number;
}

/** The period's profit and tax, with the same files that the owner can share. */
export function ReportPart({ loaded, businessName, periodLabel, revision }: Props) {
  const { businessId, report, range } = loaded;
  const profile = useMemo(() => ({ ...loaded.profile, businessName }), [loaded, businessName]);
  const { country, cfg, isRegistered } = profile;
  const isWide = useIsWide();
  const pnl = useMemo(() => profitAndLossOf(report, profile, true), [report, profile]);
  const [running, setRunning] = useState<ExportKind | null>(null);
  const [problem, setProblem] = useState('');

  const save = useOneAtATime(async (kind: ExportKind) => {
    setProblem('');
    setRunning(kind);
    await exportReport(kind, { ...loaded, profile }, pnl, periodLabel).catch(() =>
      setProblem(t('phase7.exportFailed')),
    );
    setRunning(null);
  });

  return (
    <View style={isWide ? styles.columns : styles.stack}>
      <View style={isWide && styles.column}>
        <ProfitLossSection
          {...profile}
          report={report}
          periodLabel={periodLabel}
          range={range}
          exportDisabled={false}
        />
      </View>
      <View style={[styles.stack, isWide && styles.column]}>
        {isRegistered && country === 'AU' ? (
          <BasSummaryCard
            {...range}
            canLodge
            isAccountant
            businessId={businessId}
            country="AU"
            revision={revision}
          />
        ) : null}
        {hasTaxFigures(loaded, pnl) ? (
          <SettingsGroup padded title={cfg.taxSummaryTitle}>
            <TaxFigures loaded={loaded} pnl={pnl} />
          </SettingsGroup>
        ) : null}
        <SettingsGroup padded title={t('books.files')}>
          {FILES.map(([kind, label]) => (
            <Button
              key={kind}
              variant="quiet"
              icon="download-outline"
              label={t(label)}
              busy={running === kind}
              onPress={() => void save(kind)}
            />
          ))}
          <InlineError message={problem} />
        </SettingsGroup>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', alignItems: 'flex-start', gap: Spacing.lg },
  column: { flex: 1 },
  stack: { gap: Spacing.md },
});
