import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { FigureRow } from '@/app/ui/FigureRow';
import type { IconName } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { isSiteGuest } from '@/core/identity';
import { messageOf } from '@/core/net';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey, tPlural } from '@/i18n/messages';
import { getTaxConfig, taxName } from '@/i18n/tax';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import type { TaxReport } from '../types';
import { ExpenseLines } from './ExpenseLines';
import { sharePnlCsv, sharePnlPdf } from './pnlFiles';
import {
  crewLineLabel,
  formatPnlMoney,
  hasEstimate,
  netProfitLabel,
  notesOf,
  pnlContext,
  type PnlNote,
  profitAndLossOf,
} from './statement';
import { useCrewEstimateChoice } from './useCrewEstimateChoice';

interface Props {
  report: TaxReport;
  businessName: string | null;
  country?: string;
  /** In percent. */
  customTaxRate: number | null;
  isRegistered: boolean;
  tzid: string;
  periodLabel: string;
  /** The first and last day; null for all time. */
  range: { startKey: string | null; endKey: string | null };
  exportDisabled: boolean;
}

const SHARE = { pdf: sharePnlPdf, csv: sharePnlCsv };
type FileKind = keyof typeof SHARE;

/**
 * The notes that this section leaves out. The tax snapshot shows "ledger" as a `ReportLedgerWarning`. For the other
 * two, this section has texts of its own, with counts.
 */
const SHOWN_OTHERWISE: PnlNote['about'][] = ['ledger', 'crewNoRate', 'missingAmount'];

/** A period's profit and loss, with its files for the accountant. */
export function ProfitLossSection(props: Props) {
  const { report, country, customTaxRate, isRegistered, periodLabel, range, exportDisabled } = props;
  useLanguage();
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const [includeCrewEstimate, setIncludeCrewEstimate] = useCrewEstimateChoice();
  const [isOpen, setIsOpen] = useState(false);
  const [running, setRunning] = useState<FileKind | null>(null);
  const [message, setMessage] = useState('');

  const cfg = useMemo(() => getTaxConfig(country, customTaxRate), [country, customTaxRate]);
  const pnl = useMemo(
    () => profitAndLossOf(report, { cfg, isRegistered }, includeCrewEstimate),
    [report, cfg, isRegistered, includeCrewEstimate],
  );
  const { crew, expensesMissingAmount } = pnl;
  const context = pnlContext({ periodLabel, ...range }, props, report);
  const money = (amount: number) => formatPnlMoney(amount, context);
  const tax = { tax: taxName(country) };
  const isGuest = isSiteGuest();
  const canUnfold = pnl.grouped && pnl.expenseLines.length > 0;
  const isBlocked = exportDisabled || !pnl.complete;

  const share = useOneAtATime(async (kind: FileKind) => {
    setMessage('');
    setRunning(kind);
    try {
      await SHARE[kind](pnl, context);
    } catch (failure) {
      const isUnprintable = messageOf(failure) === 'pdf_unavailable';
      setMessage(t(isUnprintable ? 'pnl.pdfUnavailable' : 'pnl.exportFailed'));
    } finally {
      setRunning(null);
    }
  });
  const shareButton = (kind: FileKind, labelKey: TextKey, icon: IconName) => (
    <Button
      variant="quiet"
      icon={icon}
      label={t(labelKey)}
      busy={running === kind}
      disabled={isBlocked || running !== null}
      onPress={() => void share(kind)}
      style={styles.button}
    />
  );

  return (
    <View style={styles.section}>
      <SettingsGroup padded title={t('pnl.sectionHeader')}>
        <FigureRow label={t('pnl.income', tax)} value={money(pnl.income)} />
        {pnl.refunds > 0 ? <FigureRow label={t('pnl.refunds', tax)} value={money(-pnl.refunds)} /> : null}
        <FigureRow label={t('pnl.cardFees')} value={money(-pnl.cardFees)} />
        <ExpenseLines
          pnl={pnl}
          money={money}
          isOpen={isOpen}
          onToggle={canUnfold ? () => setIsOpen(!isOpen) : undefined}
        />
        {crew.source === 'none' ? null : <FigureRow label={crewLineLabel(pnl)} value={money(-crew.amount)} />}
        {crew.source === 'mixed' ? (
          <View style={styles.detail}>
            <FigureRow label={t('pnl.crewRecordedPart')} value={money(-crew.actual)} />
          </View>
        ) : null}
        {hasEstimate(pnl) ? (
          <SwitchRow
            title={t('pnl.includeEstimate')}
            hint={crew.excluded ? t('pnl.estimateExcluded', { amount: money(crew.estimate) }) : undefined}
            value={includeCrewEstimate}
            onChange={setIncludeCrewEstimate}
          />
        ) : null}
        <View style={styles.divider} />
        <View style={styles.net}>
          <Text style={[texts.label, styles.netLabel]}>{netProfitLabel(pnl)}</Text>
          <Text style={[texts.title, pnl.netProfit < 0 && styles.loss]}>{money(pnl.netProfit)}</Text>
        </View>
        {crew.missingRateNames.length ? (
          <Text style={styles.warning}>
            {tPlural(isGuest ? 'pnl.crewNoRateGuest' : 'pnl.crewNoRate', crew.missingRateNames.length)}
          </Text>
        ) : null}
        {expensesMissingAmount ? (
          <Text style={texts.hint}>
            {tPlural('pnl.missingAmount', expensesMissingAmount, { symbol: context.currencySymbol })}
          </Text>
        ) : null}
        {notesOf(pnl, context)
          .filter(({ about }) => !SHOWN_OTHERWISE.includes(about))
          .map(({ about, text }) => (
            <Text key={about} style={about === 'crewUnavailable' ? styles.warning : texts.hint}>
              {text}
            </Text>
          ))}
      </SettingsGroup>
      <InlineError variant="banner" message={message} />
      {pnl.complete ? null : (
        <Text style={styles.warning}>{t(isGuest ? 'pnl.exportBlockedGuest' : 'pnl.exportBlocked')}</Text>
      )}
      <View style={styles.buttons}>
        {shareButton('pdf', 'pnl.exportPdf', 'document-text-outline')}
        {shareButton('csv', 'pnl.exportCsv', 'download-outline')}
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    section: { gap: Spacing.sm },
    detail: { paddingLeft: Spacing.md },
    divider: { height: StyleSheet.hairlineWidth, backgroundColor: colors.borderStrong },
    net: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    netLabel: { flex: 1 },
    loss: { color: colors.danger },
    warning: {
      padding: Spacing.sm,
      borderRadius: Radius.sm,
      ...boldText(14),
      color: colors.warningText,
      backgroundColor: colors.warningBg,
    },
    buttons: { flexDirection: 'row', gap: Spacing.sm },
    button: { flex: 1 },
  });
