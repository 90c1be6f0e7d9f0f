import { Text } from 'react-native';
import { openOnTop } from '@/app/navigation/ref';
import { FigureRow } from '@/app/ui/FigureRow';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTextStyles } from '@/app/ui/textStyles';
import { amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { getCurrencySymbol, taxName } from '@/i18n/tax';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { ExpenseLines } from '../pnl/ExpenseLines';
import { ReportLedgerWarning } from '../pnl/ReportLedgerWarning';
import { crewLineLabel, netProfitLabel } from '../pnl/statement';
import type { ProfitAndLoss, ReportProfile } from '../types';
import type { LoadedReport } from './useTaxReport';

interface Props {
  loaded: LoadedReport;
  pnl: ProfitAndLoss;
  /** Whether the member may see what the crew earns, and so the profit. */
  seePay: boolean;
  isOpen: boolean;
  onToggleExpenses: () => void;
}

/** The period's income and expenses. In Australia the tax shows beside the income, elsewhere at the end. */
export function ReportFigures({ loaded, pnl, seePay, isOpen, onToggleExpenses }: Props) {
  const { profile, report } = loaded;
  const { cfg, country } = profile;
  const texts = useTextStyles();
  const money = (amount: number) => amountWithCents(amount, getCurrencySymbol(country));
  const tax = { tax: taxName(country) };
  const chargesTax = profile.isRegistered && cfg.hasTaxFeatures;

  return (
    <SettingsGroup padded>
      {report.ledgerUnavailable ? <ReportLedgerWarning periodHasRefunds={report.periodHasRefunds} /> : null}
      <FigureRow label={t('phase7.incomeReceived')} value={money(pnl.income)} />
      {chargesTax && country === 'AU' ? (
        <FigureRow label={t('tax.taxCollected', tax)} value={money(pnl.taxCollected)} />
      ) : null}
      <FigureRow label={t('pnl.cardFees')} value={money(-pnl.cardFees)} />
      {pnl.refunds > 0 ? <FigureRow label={t('pnl.refunds', tax)} value={money(-pnl.refunds)} /> : null}
      <ExpenseLines pnl={pnl} money={money} isOpen={isOpen} onToggle={onToggleExpenses} />
      {seePay && pnl.crew.actual > 0 ? <Text style={texts.hint}>{t('phase7.crewExpenseNote')}</Text> : null}
      <LinkButton
        icon="receipt-outline"
        label={t('phase7.seeExpenses')}
        onPress={() => openOnTop('Expenses')}
      />
      {seePay && pnl.crew.source !== 'none' ? (
        <FigureRow label={crewLineLabel(pnl)} value={money(-pnl.crew.amount)} />
      ) : null}
      {seePay ? <FigureRow isTotal label={netProfitLabel(pnl)} value={money(pnl.netProfit)} /> : null}
      <TaxFigures loaded={loaded} pnl={pnl} />
      {pnl.complete ? null : <Text style={texts.hint}>{t('pnl.exportBlocked')}</Text>}
    </SettingsGroup>
  );
}

/** False in Australia, where the activity statement shows what is owed. */
const owesSalesTax = ({ isRegistered, cfg, country }: ReportProfile) =>
  isRegistered && cfg.hasTaxFeatures && country !== 'AU';

export const hasTaxFigures = ({ profile }: LoadedReport, { provincialTax }: ProfitAndLoss): boolean =>
  owesSalesTax(profile) || provincialTax !== null;

/** The taxes that the business owes on its sales. */
export function TaxFigures({ loaded, pnl }: Pick<Props, 'loaded' | 'pnl'>) {
  const { cfg, country } = loaded.profile;
  const money = (amount: number) => amountWithCents(amount, getCurrencySymbol(country));
  const tax = { tax: taxName(country) };
  const reclaimed = cfg.taxReclaimable ? loaded.report.expenseStats.gstPaid : 0;
  return (
    <>
      {owesSalesTax(loaded.profile) ? (
        <>
          <FigureRow label={t('tax.taxCollected', tax)} value={money(pnl.taxCollected)} />
          {cfg.taxReclaimable ? (
            <FigureRow label={t('tax.taxPaidOnPurchases', tax)} value={money(reclaimed)} />
          ) : null}
          <FigureRow label={t('tax.netTaxPayable', tax)} value={money(pnl.taxCollected - reclaimed)} />
        </>
      ) : null}
      {pnl.provincialTax ? (
        <FigureRow
          label={t('tax.taxCollected', { tax: pnl.provincialTax.name })}
          value={money(pnl.provincialTax.amount)}
        />
      ) : null}
    </>
  );
}
