import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { RetryRow } from '@/app/ui/RetryRow';
import { Section } from '@/app/ui/Section';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { currentBusinessId, getCachedTzid } from '@/core/identity';
import { amountText, wholeAmount } from '@/core/money';
import { canShowShiftMargin, useOfficePermissions } from '@/core/permissions';
import { loadTeamPayRates } from '@/core/teamDirectory';
import { fetchCrewTimes } from '@/hours/crewTimes';
import { t } from '@/i18n/messages';
import { crewJobsOn } from '@/hours/crewRows';
import type { HomeJob } from '@/run/home/types';
import { nowIn } from '@/core/clock';
import { crewShiftHours } from '@/hours/crewShiftHours';
import { type CrewDayTimes, type CrewDayRow, crewDayRows, priceSpread } from './crewDay';

interface Props {
  date: string;
  /** Jobs of other days are left out. */
  jobs: readonly HomeJob[];
  /** The members' names by user id */
  names: ReadonlyMap<string, string>;
  onReview: () => void;
}

const NO_CLOCK: CrewDayTimes = {
  shiftHours: new Map(),
  formerStays: [],
  clockedIn: new Set(),
  rates: new Map(),
};

/** Each member's day: the jobs done, the hours and the margin. */
export function EndOfDayCrewSummary({ date, jobs, names, onReview }: Props) {
  const businessId = currentBusinessId();
  const { seePay, seeFinances } = useOfficePermissions();
  const colors = useTheme();
  const { data, failure, reload } = useLoad(
    () => fetchCrewClock(businessId, date, seePay),
    [businessId, date, seePay],
  );
  const dayJobs = crewJobsOn(jobs, date);
  if (!dayJobs.length) return null;

  const spread = seeFinances && priceSpread(dayJobs);
  return (
    <Section title={t('phase8.crewShifts')}>
      {data || failure ? null : (
        <ActivityIndicator aria-label={t('common.loading')} color={colors.textSecondary} />
      )}
      {failure ? <RetryRow message={t('timesheets.couldNotRefresh')} onRetry={() => void reload()} /> : null}
      {crewDayRows(dayJobs, names, data ?? NO_CLOCK).map((row) => (
        <MemberCard
          key={row.id}
          row={row}
          showsMargin={canShowShiftMargin(seePay, seeFinances)}
          // Until the clock is read, nobody seems to have clocked in.
          isClockKnown={!!data && !failure}
        />
      ))}
      {spread ? <SpreadWarning {...spread} /> : null}
      <LinkButton label={t('phase8.crewReview')} onPress={onReview} />
    </Section>
  );
}

async function fetchCrewClock(businessId: string, date: string, seePay: boolean): Promise<CrewDayTimes> {
  const [{ shifts, formerStays }, rates] = await Promise.all([
    fetchCrewTimes(businessId, date),
    seePay ? loadTeamPayRates(businessId, date) : NO_CLOCK.rates,
  ]);
  return {
    shiftHours: crewShiftHours(shifts, date, nowIn(getCachedTzid())),
    formerStays,
    clockedIn: new Set(shifts.flatMap(({ user_id, clock_in }) => (clock_in ? user_id : []))),
    rates,
  };
}

interface MemberProps {
  row: CrewDayRow;
  showsMargin: boolean;
  isClockKnown: boolean;
}

function MemberCard({ row, showsMargin, isClockKnown }: MemberProps) {
  const styles = useThemedStyles(makeStyles);
  const { name, done, total, shiftHours, margin, missing } = row;
  const progress = t('phase8.progress', { done, total });
  const hours = shiftHours === null ? null : t('phase8.hours', { count: shiftHours.toFixed(1) });
  return (
    <View style={styles.card}>
      <Text style={styles.name}>{name}</Text>
      <Text style={styles.detail}>{[progress, hours].filter(Boolean).join(' · ')}</Text>
      {showsMargin && margin !== null ? (
        <Text style={[styles.margin, margin < 0 && styles.loss]}>
          {t('admin.margin', { amount: wholeAmount(margin) })}
        </Text>
      ) : null}
      {missing && isClockKnown ? <Warning text={t('phase8.noClockIn', { name })} /> : null}
    </View>
  );
}

function SpreadWarning({ highest, lowest }: NonNullable<ReturnType<typeof priceSpread>>) {
  const styles = useThemedStyles(makeStyles);
  const words = ({ clientName, service_type, price }: HomeJob) => ({
    client: clientName,
    service: service_type,
    amount: amountText(price),
  });
  return (
    <View style={[styles.card, styles.warning]}>
      <Warning text={t('phase8.outlierCheck')} />
      <Text style={styles.warningText}>{t('dayClosure.highest', words(highest))}</Text>
      <Text style={styles.warningText}>{t('dayClosure.lowest', words(lowest))}</Text>
    </View>
  );
}

function Warning({ text }: { text: string }) {
  const { warningText } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.line}>
      <Icon name="alert-circle" size={18} color={warningText} />
      <Text style={[styles.warningText, styles.strong]}>{text}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.xs,
      padding: 12,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    name: textStyles(colors).label,
    detail: textStyles(colors).hint,
    margin: { ...boldText(16), color: colors.successText },
    loss: { color: colors.danger },
    warning: { borderColor: colors.warningBg, backgroundColor: colors.warningBg },
    line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    warningText: { flexShrink: 1, fontSize: 14, lineHeight: 19, color: colors.warningText },
    strong: boldText(15),
  });
