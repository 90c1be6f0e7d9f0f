/*
 * Shows a tax year of the mileage log in a sheet, with a choice between the current year and the
 * one before. The sheet holds the chosen year and mounts Year for it, which loads the report and
 * passes it on to the figures, the odometer section and the export. Saving a reading loads the
 * report again, and one busy state covers both saving and exporting. A report can arrive without a
 * summary, and then a warning replaces the figures alone.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { FigureRow } from '@/app/ui/FigureRow';
import { InlineError } from '@/app/ui/InlineError';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { t } from '@/i18n/messages';
import { currentMileageTaxYear, mileageTaxYear } from '@/utils/mileage/rates';
import type { MileageContext } from '@/utils/mileage/records';
import type { MileageSummary } from '@/utils/mileage/summary';
import { businessToday } from '@/utils/mileage/totals';
import { usesKm } from '@/utils/mileage/units';
import { deductionOrNone, formatDistance } from './format';
import { OdometerSection } from './report/OdometerSection';
import { ReportNote } from './report/ReportNote';
import { SummaryNotes } from './report/SummaryNotes';
import { exportYear, loadYearReport, totalsTexts } from './report/yearReport';

interface Props {
  visible: boolean;
  ctx: MileageContext;
  onClose: () => void;
  onOpenDay: (day: string) => void;
}

/** A tax year of the log for the accountant: its totals, the odometer readings and an export of its trips. */
export function MileageReportSheet({ visible, ctx, onClose, onOpenDay }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { businessId, country, tz } = ctx;
  // The date in the business's zone, which also decides the current tax year: 15 March 2026 in
  // Australia gives 2025/26, so the chips offer that and 2024/25.
  const today = businessToday(tz);
  const currentYear = currentMileageTaxYear(country, today);
  // The chosen year applies until the business or the current tax year changes.
  const choiceKey = `${businessId}:${country}:${currentYear}`;
  const [chosen, setChosen] = useState({ key: choiceKey, year: currentYear });
  // A choice made under another key is ignored during this very render, so no effect has to reset
  // it and no render shows the old year. When 1 July moves the current year on, the sheet follows
  // it.
  const year = chosen.key === choiceKey ? chosen.year : currentYear;
  const labelOf = (taxYear: number) => mileageTaxYear(country, taxYear).label;
  // Year has the choice key and the year as its key. Switching mounts it afresh, so an open
  // reading form or an export error doesn't carry over to the other year.
  return (
    <Sheet
      keyboardAware
      ownCloseButton
      visible={visible}
      title={t('mileage.reportTitle', { year: labelOf(year) })}
      onClose={onClose}
    >
      <View style={styles.body}>
        <ChipRow>
          {[currentYear, currentYear - 1].map((taxYear) => (
            <Chip
              key={taxYear}
              label={labelOf(taxYear)}
              selected={taxYear === year}
              onPress={() => setChosen({ key: choiceKey, year: taxYear })}
            />
          ))}
        </ChipRow>
        <ReportNote text={t('mileage.notAdvice')} />
        <Year key={`${choiceKey}:${year}`} ctx={ctx} year={year} today={today} onOpenDay={onOpenDay} />
        <Button variant="quiet" label={t('common.close')} onPress={onClose} />
      </View>
    </Sheet>
  );
}

interface YearProps extends Pick<Props, 'ctx' | 'onOpenDay'> {
  year: number;
  today: string;
}

/**
 * Loads one year and draws its parts. It relies on being mounted anew for another year, since its
 * load function keeps its identity and a changed year alone would not start a load.
 */
function Year({ ctx, year, today, onOpenDay }: YearProps) {
  // Shared with the odometer section, so the export button is disabled while work there is running
  // under whileBusy.
  const [isBusy, whileBusy] = useBusy();
  const [hasExportFailed, setExportFailed] = useState(false);
  // A new context must not load the year anew: that would close the form for an odometer reading.
  const load = useStableCallback(() => loadYearReport(ctx, year));
  const { data: report, failure, reload } = useLoad(load, [load]);
  // This is for a report that could not be loaded at all. A missing sum doesn't end here, as it
  // comes as a report with an empty summary.
  if (failure) return <LoadFailed message={t('mileage.loadFailed')} onRetry={reload} />;
  if (!report) return <Loading />;

  const share = async (): Promise<void> => {
    // Takes away the message of an earlier attempt before the new one starts.
    setExportFailed(false);
    // The failure becomes a message here, so share itself doesn't reject and the button can ignore
    // its promise.
    await exportYear(ctx, year, report).catch(() => setExportFailed(true));
  };

  // The odometer section and the export stand outside the check for a summary, so both remain
  // available without one.
  return (
    <>
      {report.summary ? (
        <Figures summary={report.summary} country={ctx.country} onOpenDay={onOpenDay} />
      ) : (
        <ReportNote isWarning text={t('mileage.summaryFailed')} />
      )}
      <OdometerSection
        ctx={ctx}
        year={year}
        today={today}
        report={report}
        isBusy={isBusy}
        whileBusy={whileBusy}
        onSaved={reload}
      />
      <InlineError message={hasExportFailed ? t('mileage.exportFailed') : null} />
      <Button
        label={t('mileage.exportCsv')}
        icon="share-outline"
        disabled={isBusy}
        onPress={() => void whileBusy(share)}
      />
    </>
  );
}

interface FiguresProps extends Pick<Props, 'onOpenDay'> {
  summary: MileageSummary;
  country: string;
}

/**
 * Draws the four distances and, below them, the card with the deduction. The two can differ: with
 * one of two business trips of 16.09 km still to be checked, the row says 32.19 km while the
 * deduction is worked out from 16.09 km.
 */
function Figures({ summary, country, onOpenDay }: FiguresProps) {
  const styles = useThemedStyles(makeStyles);
  const inKm = usesKm(country);
  // The labels have the same keys as the totals in the summary, so one list of keys picks both the
  // name and the value of a row.
  const names = totalsTexts(inKm);
  return (
    <>
      <View>
        {(['business', 'commuting', 'personal', 'total'] as const).map((total) => (
          <FigureRow key={total} label={names[total]} value={formatDistance(summary[total], country)} />
        ))}
      </View>
      <View style={styles.card}>
        <Text style={styles.deduction}>{deductionOrNone(summary.line, country)}</Text>
        <ReportNote text={t(inKm ? 'mileage.deductionNoteAu' : 'mileage.deductionNote')} />
        <SummaryNotes
          summary={summary}
          country={country}
          notes={['unbuiltDays', 'heldBusiness', 'pendingBusiness', 'needMiles', 'stale', 'noRate']}
          onOpenDay={onOpenDay}
        />
      </View>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: { gap: Spacing.md },
    card: cardStyle(colors),
    deduction: textStyles(colors).label,
  });
