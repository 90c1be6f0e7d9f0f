/*
 * Shows the trips in `found`, grouped by day, below a header that leads back to the day the user
 * came from. The caller reads the trips, repeats the read on `onRetry` and owns the navigation, so
 * nothing here keeps state. `found`, `hasFailed` and the number of rows together decide which
 * texts the header shows.
 */
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { CappedTrips } from '@/utils/mileage/tripLists';
import { formatDay } from './format';
import { type TripCardProps, TripList, tripsByDay } from './TripList';

interface Props {
  card: TripCardProps;
  /** Null until they were read once */
  found: CappedTrips | null;
  /**
   * Matters only while `found` is null. When a later read fails, the rows of the earlier one stay
   * and no retry row appears.
   */
  hasFailed: boolean;
  onRetry: () => void;
  /** The day to go back to */
  day: string;
  onBack: () => void;
}

/** The trips of the last years that have no distance, or are held back from the deduction */
export function TripsToCheck({ card, found, hasFailed, onRetry, day, onBack }: Props) {
  const texts = useTextStyles();
  const { country } = card.ctx;
  // Null gives an empty list, so the header still renders, with its way back, before anything was
  // read.
  const rows = found?.rows ?? [];
  return (
    <TripList
      card={card}
      days={tripsByDay(rows, country)}
      header={
        <View style={styles.header}>
          <LinkButton
            icon="chevron-back"
            label={t('mileage.backToDay', { day: formatDay(day, country) })}
            onPress={onBack}
          />
          <Text role="heading" style={texts.title}>
            {t('mileage.toCheckTitle')}
          </Text>
          {!found && hasFailed ? (
            <RetryRow message={t('mileage.toCheckFailed')} onRetry={onRetry} />
          ) : (
            <Text style={texts.quiet}>{t(rows.length ? 'mileage.toCheckIntro' : 'mileage.toCheckNone')}</Text>
          )}
          {found?.capped && rows.length ? (
            <Text style={texts.hint}>{t('mileage.toCheckCapped', { count: rows.length })}</Text>
          ) : null}
        </View>
      }
    />
  );
}

const styles = StyleSheet.create({ header: { gap: Spacing.sm } });
