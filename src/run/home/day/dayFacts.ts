/*
 * Turns the answers of a day's reads into state for the store, facts for the job cards, and copies
 * kept on the phone. An answer may hold an error instead of data, so each field has its own
 * fallback.
 */
import { noteOnlinePaymentsFrom } from '@/core/identity';
import { fetchQuoteBookings } from '@/invoicing/quotes/quoteBookings';
import { visibleAcceptedQuotes } from '@/seasonal/agreements';
import type { DayAnswers } from './dayReads';
import { type CardFacts, namesAndCrewOf } from './dayRules';
import type { DayState } from './dayStore';
import { cacheCardFacts, cacheProfile, cacheSchedules } from './deviceCopies';

/** What is shown beside the run. Profile, working week and services stay as they are when their read failed. */
export function factsIn({
  profile,
  schedules,
  owed,
  quotes,
  highVolume,
  team,
}: DayAnswers): Partial<DayState> {
  // An empty list of schedules also keeps the old ones, but an empty list of services clears the
  // set. Amounts of 100, null and 79.5 give a count of 3 and a total of 179.5.
  return {
    ...(profile.data && { profile: profile.data }),
    ...(schedules.data?.length && { schedules: schedules.data }),
    ...(highVolume.data && {
      highVolumeServiceTypes: new Set(highVolume.data.map(({ service_name }) => service_name)),
    }),
    owedCount: owed.data?.length ?? 0,
    owedTotal: (owed.data ?? []).reduce((sum, { amount }) => sum + (amount ?? 0), 0),
    acceptedQuotes: visibleAcceptedQuotes(quotes.data ?? []),
    ...namesAndCrewOf(team),
  };
}

/**
 * If the services can't be read, those already shown are used, while authorities and balances fall
 * back to none.
 */
export const cardFactsIn = (
  { authorities, balances, highVolume, team }: DayAnswers,
  shown: DayState,
): CardFacts => ({
  authorities: authorities.data ?? [],
  balances: balances.data ?? [],
  team,
  highVolumeServices: highVolume.data?.map(({ service_name }) => service_name) ?? [
    ...shown.highVolumeServiceTypes,
  ],
});

/** For the next start, and for other screens. */
export function rememberBusiness(answers: DayAnswers, facts: CardFacts): void {
  const { profile, schedules } = answers;
  cacheCardFacts(facts);
  noteOnlinePaymentsFrom(profile.data);
  if (profile.data) cacheProfile(profile.data);
  if (schedules.data?.length) cacheSchedules(schedules.data);
}

/** Returns no change if the bookings can't be read. */
export async function findBookedQuotes(
  businessId: string,
  quotes: { id: string }[],
): Promise<Partial<DayState>> {
  // A failed read gives `{}`, which leaves the known bookings alone when merged; a successful read
  // without bookings empties the set.
  const ids = quotes.map(({ id }) => id);
  return fetchQuoteBookings(businessId, ids).then(
    ({ bookings }) => ({ bookedQuoteIds: new Set(bookings.keys()) }),
    () => ({}),
  );
}
