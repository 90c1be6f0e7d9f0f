import { noteOnlinePaymentsFrom } from '@/core/identity';
import { fetchQuoteBookings } from '@/payments/quoteBookings';
import { visibleAcceptedQuotes } from '@/seasonal/agreements';
import type { DayAnswers } from './dayReads';
import { owedSum } from './dayRules';
import type { DayState } from './dayStore';
import { cacheProfile, cacheSchedules } from './deviceCopies';

/** What is shown beside the run. Profile, working week and services stay as they are when their read failed. */
export function factsIn({
  profile,
  schedules,
  owed,
  quotes,
  highVolume,
  team,
}: DayAnswers): Partial<DayState> {
  const members = team.flatMap(({ user_id, ...member }) => (user_id ? { ...member, id: user_id } : []));
  return {
    ...(profile.data && { profile: profile.data }),
    ...(schedules.data?.length && { schedules: schedules.data }),
    ...(highVolume.data && {
      highVolumeServiceTypes: new Set(highVolume.data.map(({ service_name }) => service_name)),
    }),
    owedCount: owed.data?.length ?? 0,
    owedTotal: owedSum(owed.data ?? []),
    acceptedQuotes: visibleAcceptedQuotes(quotes.data ?? []),
    operatorMap: new Map(members.map(({ id, display_name }) => [id, display_name ?? ''])),
    crewIds: new Set(members.filter(({ role }) => role === 'operator').map(({ id }) => id)),
  };
}

/** For the next start, and for other screens. */
export function rememberBusiness({ profile, schedules }: DayAnswers): void {
  noteOnlinePaymentsFrom(profile.data);
  if (profile.data) cacheProfile(profile.data);
  if (schedules.data?.length) cacheSchedules(schedules.data);
}

/** Nothing when it can't be found out. */
export async function findBookedQuotes(
  businessId: string,
  quotes: { id: string }[],
): Promise<Partial<DayState>> {
  const ids = quotes.map(({ id }) => id);
  return fetchQuoteBookings(businessId, ids).then(
    ({ bookings }) => ({ bookedQuoteIds: new Set(bookings.keys()) }),
    () => ({}),
  );
}
