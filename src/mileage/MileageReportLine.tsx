/*
 * Shows the mileage deduction of one period inside the tax reports, with warnings about trips that
 * don't count yet and months that changed after they were announced. The outer component decides
 * whether anything may be shown and mounts the inner one, which loads the summary and draws it.
 * Links in the notes and the optional link below them lead to the mileage log through one
 * function, which lets the caller react first.
 */
import { StyleSheet, Text, View } from 'react-native';
import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { navigationRef, openOnTop } from '@/app/navigation/ref';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useOfficePermissions } from '@/core/permissions';
import { capitalized } from '@/i18n/capitalized';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { isMileageCountry } from '@/utils/mileage/country';
import { type AnnouncedChange, announcedChanges } from '@/utils/mileage/summary';
import { loadMileageSummary } from '@/utils/mileage/tripData';
import { distanceUnit } from '@/utils/mileage/units';
import { deductionOrNone, formatDay, formatWholeDistance, formatWholeMoney } from './format';
import { ReportNote } from './report/ReportNote';
import { SummaryNotes } from './report/SummaryNotes';

interface Props {
  country?: string;
  /** The first and last day. Without them, nothing is shown. */
  startKey: string | null;
  endKey: string | null;
  /** A new number loads the figures again. */
  revision?: number;
  linkToTrips?: boolean;
  /** Called before the log opens. */
  onLeave?: () => void;
}

/**
 * A period's mileage deduction in the tax reports. Hidden from members who may not see finances, and in countries
 * without a mileage log.
 */
export function MileageReportLine({ country, startKey, endKey, ...link }: Props) {
  const { seeFinances } = useOfficePermissions();
  // The summary is loaded in Line, so returning here also means that no figures are requested for
  // someone who may not see them.
  if (!MILEAGE_ENABLED || !country || !isMileageCountry(country) || !seeFinances) return null;
  return startKey && endKey ? <Line {...link} country={country} start={startKey} end={endKey} /> : null;
}

/**
 * The props after the checks above: country and both dates are present, so Line needs no null
 * handling for them.
 */
interface LineProps extends Pick<Props, 'revision' | 'linkToTrips' | 'onLeave'> {
  country: string;
  start: string;
  end: string;
}

function Line({ country, start, end, revision, linkToTrips, onLeave }: LineProps) {
  // onLeave runs before the navigation. A note's link passes its day; the link at the bottom calls
  // this through a wrapper without arguments, so that the log opens without a day.
  const openLog = (day?: string) => {
    onLeave?.();
    openOnTop('Mileage', day ? { day } : undefined);
  };
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  // The object around the summary tells two cases apart: no answer yet, where latest is empty, and
  // an answer without a sum, where latest exists but its summary is empty.
  const load = async () => ({ summary: await loadMileageSummary(start, end) });
  // eslint-disable-next-line react/exhaustive-deps -- the revision only asks for another load
  const { latest } = useLoad(load, [start, end, revision]);
  // Nothing is drawn before the first answer. When the period changes later, latest still holds
  // the previous answer, so the card stays in place until the new one arrives.
  if (!latest) return null;
  const { summary } = latest;
  // Without a sum, one warning takes the place of the deduction, the announced changes and the
  // notes. The advice note stays, and so does the link where it was asked for and navigation is
  // ready.
  return (
    <View testID="mileage-report-line" style={styles.card}>
      {summary ? (
        <>
          <Text style={styles.deduction}>{deductionOrNone(summary.line, country)}</Text>
          {announcedChanges(summary.announced, distanceUnit(country)).map((change) => (
            <ReportNote
              key={change.month}
              isWarning
              testID="mileage-announced-changed"
              text={announcedChangedText(change, country)}
            />
          ))}
          <SummaryNotes
            summary={summary}
            country={country}
            notes={['unbuiltDays', 'stale', 'heldBusiness', 'pendingBusiness', 'noRate']}
            onOpenDay={openLog}
          />
        </>
      ) : (
        <ReportNote isWarning text={t('mileage.summaryFailed')} />
      )}
      <ReportNote text={t('mileage.notAdvice')} />
      {linkToTrips && navigationRef.isReady() ? (
        <LinkButton label={t('mileage.seeTrips')} onPress={() => openLog()} />
      ) : null}
    </View>
  );
}

/** "February: announced on 1 Mar as 161 km · $142, now 193 km (changed since)." */
function announcedChangedText(change: AnnouncedChange, country: string): string {
  // One figure is told as new, picked by changed. From $142 to $71 it is the amount, even if the
  // distance moved too; with the amount still at $142 and 161 km grown to 193 km, it is the
  // distance.
  const { month, sentOn, distance, nowDistance, dollars, nowDollars, changed } = change;
  // The month opens the sentence, and languages such as Spanish write month names in lower case,
  // hence the capital.
  return t('mileage.announcedChanged', {
    month: capitalized(formatDay(month, country, 'LLLL')),
    date: formatDay(sentOn, country, 'd LLL'),
    distance: formatWholeDistance(distance, country),
    amount: formatWholeMoney(dollars, country),
    now:
      changed === 'amount'
        ? formatWholeMoney(nowDollars, country)
        : formatWholeDistance(nowDistance, country),
  });
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: cardStyle(colors),
    deduction: textStyles(colors).label,
  });
