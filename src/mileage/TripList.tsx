/*
 * Lists trips as cards in sections, with a header and an optional footer that scroll along.
 * Callers pass the trips already grouped, either by `tripsByDay` or as sections of their own, and
 * one set of card props that serves every row. Only the trip differs from card to card.
 */
import type { ComponentProps, ReactElement } from 'react';
import { SectionList, StyleSheet, Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import type { MileageTrip } from '@/utils/mileage/records';
import { groupByDate } from '@/utils/mileage/tripLists';
import { formatDay } from './format';
import { TripCard } from './TripCard';

/**
 * Derived from the card itself, so a prop added there is at once required of whoever builds the
 * shared set.
 */
export type TripCardProps = Omit<ComponentProps<typeof TripCard>, 'trip'>;

interface Props {
  card: TripCardProps;
  /**
   * A section without a heading is drawn as bare cards, which suits a list where the day is
   * already named elsewhere.
   */
  days: { heading?: string; data: MileageTrip[] }[];
  header: ReactElement;
  footer?: ReactElement;
}

/**
 * Rows are keyed by trip id, so a card keeps its identity when a reload changes the order. Taps
 * are passed on while the keyboard is up, so one tap on a search result opens it instead of only
 * hiding the keyboard.
 */
export function TripList({ card, days, header, footer }: Props) {
  const texts = useTextStyles();
  // The inset is added to the bottom padding, so the last card can be scrolled clear of the
  // system's bar. It comes after the list's style in the array and replaces the bottom part of its
  // padding.
  const { bottom } = useSafeAreaInsets();
  return (
    <SectionList
      sections={days}
      keyExtractor={({ id }) => id}
      stickySectionHeadersEnabled={false}
      renderSectionHeader={({ section: { heading } }) =>
        heading ? (
          <Text role="heading" style={texts.label}>
            {heading}
          </Text>
        ) : null
      }
      renderItem={({ item }) => <TripCard {...card} trip={item} />}
      ListHeaderComponent={header}
      ListFooterComponent={footer}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.md }]}
    />
  );
}

/** The newest day first */
export const tripsByDay = (trips: readonly MileageTrip[], country: string): Props['days'] =>
  groupByDate(trips).map(([day, data]) => ({ heading: formatDay(day, country, 'ccc d LLL yyyy'), data }));

const styles = StyleSheet.create({ list: { gap: Spacing.sm, padding: Spacing.md } });
