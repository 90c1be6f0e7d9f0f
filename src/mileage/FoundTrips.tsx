/*
 * Lists the trips that a search found, grouped by day, under a note on how the search went. The
 * list is drawn in every state, with no rows until the search is done, and the note in its header
 * explains an empty or shortened list.
 */
import { memo } from 'react';
import { Text } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { type TripCardProps, TripList, tripsByDay } from './TripList';
import type { TripSearchState } from './useTripSearch';

interface Props {
  /**
   * `memo` compares both props by identity, so the parent has to pass the same objects while
   * nothing has changed. A new `card` at each render would undo it.
   */
  card: TripCardProps;
  search: TripSearchState;
}

/** The trips found, or why there are none. Not rendered again for each typed letter. */
export const FoundTrips = memo(({ card, search }: Props) => {
  const rows = search.kind === 'done' ? search.rows : [];
  return (
    <TripList card={card} days={tripsByDay(rows, card.ctx.country)} header={<SearchNote search={search} />} />
  );
});

function SearchNote({ search }: Pick<Props, 'search'>) {
  const texts = useTextStyles();
  switch (search.kind) {
    case 'idle':
      return <Text style={texts.quiet}>{t('mileage.searchHint')}</Text>;
    case 'searching':
      return <Loading />;
    case 'failed':
      return <InlineError message={t('mileage.searchFailed')} />;
    case 'done': {
      const { rows, capped } = search;
      // Comes before the check of `capped`, so that an empty result never reads as a shortened
      // one.
      if (!rows.length) return <Text style={texts.quiet}>{t('mileage.searchNone')}</Text>;
      // The count is that of the rows shown, not of all trips that match.
      return capped ? (
        <Text style={texts.hint}>{t('mileage.searchCapped', { count: rows.length })}</Text>
      ) : null;
    }
  }
}
