import { StyleSheet, Text, View } from 'react-native';
import { FigureRow } from '@/app/ui/FigureRow';
import { RetryRow } from '@/app/ui/RetryRow';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { getCurrencySymbol, taxName } from '@/i18n/tax';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { ReportLedgerWarning } from '../pnl/ReportLedgerWarning';
import { formatPnlMoney, hasEstimate } from '../pnl/statement';
import { setAsideAmount } from '../setAside';
import type { ReportProfile } from '../types';
import { longDay } from './dueDates';
import type { SetAsideFigures } from './figures';
import type { TaxSetAsideState } from './useTaxSetAside';

interface Props {
  title: string;
  figures: SetAsideFigures | null;
  state: TaxSetAsideState;
  onRetry: () => Promise<void>;
}

/** The profit of some days, and how much of it to put aside. */
export function FiguresBlock({ title, figures, state: { profile, cfg, pct }, onRetry }: Props) {
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  if (!figures || !profile || !cfg) return null;
  const { window, pnl, ledgerUnavailable, periodHasRefunds } = figures;
  const { crew, netProfit } = pnl;
  const money = moneyOf(profile);
  const amount = ledgerUnavailable ? null : setAsideAmount(netProfit, pct);
  return (
    <SettingsGroup padded title={title}>
      <Text style={texts.hint}>
        {t('setAside.window', { start: longDay(window.start, cfg), end: longDay(window.end, cfg) })}
      </Text>
      {ledgerUnavailable ? (
        <>
          <ReportLedgerWarning periodHasRefunds={periodHasRefunds} />
          <Text style={styles.warning}>{t('setAside.ledgerWithheld')}</Text>
        </>
      ) : null}
      {crew.unavailable ? (
        <RetryRow message={t('setAside.crewUnavailable')} onRetry={() => void onRetry()} />
      ) : (
        <>
          <FigureRow label={t('setAside.profitSoFar')} value={money(netProfit)} />
          {amount !== null && pct !== null ? (
            <View style={styles.amount}>
              <Text style={[texts.label, styles.amountLabel]}>{t('setAside.atYourPct', { pct })}</Text>
              <Text style={texts.heading}>{money(amount)}</Text>
            </View>
          ) : null}
          {amount !== null && pct !== null && netProfit <= 0 ? (
            <Text style={texts.hint}>{t('setAside.zeroProfitMath', { pct })}</Text>
          ) : null}
          {hasEstimate(pnl) ? (
            <Text style={texts.hint}>
              {crew.excluded
                ? t('setAside.crewEstimateOff')
                : t('setAside.crewEstimateOn', { amount: money(crew.estimate) })}
            </Text>
          ) : null}
          {crew.missingRateNames.length ? (
            <Text style={styles.warning}>{tPlural('setAside.crewNoRate', crew.missingRateNames.length)}</Text>
          ) : null}
        </>
      )}
      <TaxNotes figures={figures} profile={profile} />
    </SettingsGroup>
  );
}

/** The tax on sales, which the percentage doesn't cover. */
function TaxNotes({ figures, profile }: { figures: SetAsideFigures; profile: ReportProfile }) {
  const texts = useTextStyles();
  const { isRegistered, pnl } = figures;
  const { taxCollected } = pnl;
  const { country, cfg } = profile;
  if (!taxCollected && !isRegistered) return null;
  const money = moneyOf(profile);
  const tax = taxName(country);
  return (
    <Text style={texts.hint}>
      {t('setAside.taxCollected', { tax, amount: money(taxCollected) })}
      {cfg.taxReclaimable && isRegistered
        ? `\n${t('setAside.taxCredits', { tax, amount: money(figures.gstCredits) })}`
        : ''}
      {`\n${t('setAside.taxNotInPct', { tax })}`}
    </Text>
  );
}

const moneyOf =
  ({ country }: ReportProfile) =>
  (amount: number) =>
    formatPnlMoney(amount, { currencySymbol: getCurrencySymbol(country) });

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    warning: { ...textStyles(colors).hint, color: colors.warningText },
    amount: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    amountLabel: { flex: 1 },
  });
