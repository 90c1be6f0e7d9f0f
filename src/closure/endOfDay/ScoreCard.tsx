import { StyleSheet, Text, View } from 'react-native';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { t } from '@/i18n/messages';
import { hoursAndMinutes } from '@/jobs/job';
import type { SiteTime } from '../day/siteTime';

interface Props {
  /** Undefined for members who may not see it */
  earned?: number;
  completedCount: number;
  totalCount: number;
  timeStats: SiteTime | null;
}

export function ScoreCard({ earned, completedCount, totalCount, timeStats }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <View style={styles.figures}>
        {earned === undefined ? null : (
          <Figure label={t('dayClosure.earnedLabel')} text={wholeAmount(earned)} />
        )}
        <Figure label={t('dayClosure.completedLabel')} text={`${completedCount}/${totalCount}`} />
      </View>
      {timeStats?.tracked ? <TimeOnSite {...timeStats} /> : null}
    </View>
  );
}

function Figure({ label, text }: { label: string; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View accessible style={styles.figure}>
      <Text style={styles.label}>{label}</Text>
      <Text adjustsFontSizeToFit numberOfLines={1} style={styles.amount}>
        {text}
      </Text>
    </View>
  );
}

function TimeOnSite({ actualMin, estimatedMin }: SiteTime) {
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const difference = actualMin - estimatedMin;
  const duration = hoursAndMinutes(Math.abs(difference));
  return (
    <Text style={[texts.hint, styles.time]}>
      {t('dayClosure.timeOnSite')} <Text style={texts.label}>{hoursAndMinutes(actualMin)}</Text>
      {estimatedMin && difference
        ? `  ·  ${t(difference > 0 ? 'dayClosure.overBy' : 'dayClosure.underBy', { duration })}`
        : null}
    </Text>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgTertiary,
    },
    figures: { flexDirection: 'row', gap: Spacing.sm },
    figure: { flex: 1 },
    label: { ...textStyles(colors).hint, textAlign: 'center' },
    amount: { ...boldText(32), textAlign: 'center', color: colors.textPrimary },
    time: { textAlign: 'center' },
  });
