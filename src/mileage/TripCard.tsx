/*
 * Draws one trip as a card, with parts that are left out when they have nothing to say. The texts
 * come from the trip's labels, its figures, its driver and the reason for it, while `tripMarks`
 * decides on badges, the coloured edge and whether the trip can be approved. The same content is
 * then wrapped according to the viewer's rights: a plain view, a button that opens the trip, or
 * that button inside a row that can be swiped.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { RowButton, type SwipeRegistry, SwipeableJobRow } from '@/run/cards/swipeRow';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { formatTimeOfDay } from '@/utils/mileage/timeOfDay';
import type { PhoneStop } from '@/utils/mileage/tripStops';
import { formatDistance, tripReason } from './format';
import { tripLines } from './places/tripLabels';
import { tripMarks, type TripViewer } from './tripMarks';

/**
 * The country is left out of the viewer's fields because `ctx` already has it. Two sources could
 * disagree on miles or kilometres.
 */
interface Props extends Omit<TripViewer, 'country'> {
  trip: MileageTrip;
  /**
   * Only these three fields are needed, so a caller can draw a card without a full context.
   */
  ctx: Pick<MileageContext, 'country' | 'tz' | 'businessId'>;
  /** Members' names by their user ids */
  names: ReadonlyMap<string, string>;
  phoneStops: readonly PhoneStop[];
  swipes: SwipeRegistry;
  onOpen: (trip: MileageTrip) => void;
  onApprove: (trip: MileageTrip) => void;
}

/** One trip. Managers of the log tap it to edit it. If `canApprove`, a swipe to the right approves it. */
export function TripCard({ trip, ctx, manage, names, phoneStops, swipes, ...props }: Props) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { country, tz, businessId } = ctx;
  // The rest of the props, such as `inLog` and `asOf`, goes on to the marks unchanged. Country and
  // `manage` are added because they were taken out above.
  const { tags, edge, canApprove } = tripMarks(trip, { ...props, country, manage });
  const { title, addresses } = tripLines(trip);
  // Only trips entered by hand show a time, and it is the hour in the business's zone, not the
  // phone's.
  const time = trip.source === 'manual' ? formatTimeOfDay(trip.started_at, tz) : '';
  const distance = formatDistance(trip.miles_counted, country);
  // Empty parts are dropped before joining, so no separator is left over: time and distance give
  // “9:15am · 10.0 mi”, a trip without a distance just “9:15am”. With neither, the text is empty
  // and its element is not drawn.
  const figures = [time, distance && t('mileage.miles', { miles: distance })].filter(Boolean).join(' · ');
  const member = trip.driver_id ? names.get(trip.driver_id) : null;
  // The owner's user id doubles as the business's id, so the owner's own trips carry no name. For
  // others the current name from the map goes first. The name stored in the trip serves for
  // someone who is not in the map, and an empty name falls through as well.
  const driver = trip.driver_id === businessId ? null : member || trip.driver_name;
  const reason = tripReason(trip, phoneStops, country);

  // `edge` is the name of a theme colour. The edged style has to follow the card's, as the later
  // entry wins and widens the left border.
  const look = [styles.card, edge && [styles.edged, { borderLeftColor: colors[edge] }]];
  const content = (
    <>
      <View style={styles.top}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        {figures ? <Text style={styles.figures}>{figures}</Text> : null}
      </View>
      {addresses ? (
        <Text numberOfLines={1} style={styles.detail}>
          {addresses}
        </Text>
      ) : null}
      {driver ? (
        <Text numberOfLines={1} style={styles.detail}>
          {driver}
        </Text>
      ) : null}
      {reason ? (
        <Text numberOfLines={2} style={styles.detail}>
          {reason}
        </Text>
      ) : null}
      {tags.length ? (
        <View style={styles.tags}>
          {tags.map(({ key, tone }) => (
            <Badge key={key} label={t(key)} tone={tone} />
          ))}
        </View>
      ) : null}
    </>
  );
  // Leaves before any button is made, so a reader's card neither reacts to taps nor can be swiped,
  // whatever `canApprove` says.
  if (!manage) return <View style={look}>{content}</View>;

  const card = (
    <RowButton onPress={() => props.onOpen(trip)} style={({ pressed }) => [look, pressed && styles.pressed]}>
      {content}
    </RowButton>
  );
  // A trip that needs no approval stays out of the swipeable row, so there is no empty gesture on
  // it.
  if (!canApprove) return card;
  const approve = {
    label: t('mileage.approve'),
    icon: 'checkmark-circle',
    onPress: () => props.onApprove(trip),
  } as const;
  // The trip's id ties the row to the shared registry. The screen closes the row by that id when
  // approval starts.
  return (
    <SwipeableJobRow activateOnOpen id={trip.id} registry={swipes} bottomGap={0} left={approve}>
      {card}
    </SwipeableJobRow>
  );
}

/**
 * An edged card has a left border of 5 instead of 1, and its left padding is 4 smaller. Both add
 * up to the same width, so its text lines up with that of the cards without an edge.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.xs,
      paddingHorizontal: Spacing.md,
      paddingVertical: 12,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    // Not see-through, or a swipe would show what lies under the card.
    pressed: { backgroundColor: colors.bgTertiary },
    edged: { borderLeftWidth: 5, paddingLeft: Spacing.md - 4 },
    top: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    title: { ...textStyles(colors).label, flex: 1 },
    figures: textStyles(colors).label,
    detail: textStyles(colors).hint,
    tags: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.xs, marginTop: Spacing.xs },
  });
