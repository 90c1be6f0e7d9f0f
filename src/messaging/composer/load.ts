/*
 * Fills the composer's store with a business's clients, visits, billing and profile, and decides
 * which visits and clients start out ticked. A load raises a counter, reads the records in
 * parallel, and merges them into the store if no newer load has begun since. The ticks are worked
 * out from the new visits and the store's state just before the merge, so a reload keeps what the
 * user changed. Planned times and ETAs need the profile; without it they are empty.
 */
import { loadPropertyBillingStrict } from '@/clients/properties/propertyBilling';
import { daysFrom } from '@/core/businessDay';
import { requireBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { usableAddress } from '../../../supabase/functions/_shared/emailAddress';
import { postalLineOf } from '../../../supabase/functions/_shared/mail/wire';
import { normalizeMessageTemplates } from '../../../supabase/functions/_shared/templates/templateTypes';
import { fetchProfile, fetchRunVisits, fetchUnsubscribedIds } from '../notify/notifyData';
import { plannedVisitTimes, visitTimesFromNow } from '../notify/visitTimes';
import { fetchClients, fetchJobs, fetchSeasonalClientIds } from './composerData';
import { idsOf } from './reach';
import type { ComposerJob, ComposerStore, Draft } from './types';

/** If the load fails, the data of the previous load stays. */
export async function loadComposerData(store: ComposerStore): Promise<void> {
  // A slower, earlier load finds another number in the store after its fetch and drops its data,
  // so the newest load wins whatever order the answers come in.
  const loadCount = store.get().loadCount + 1;
  store.set({ load: 'loading', loadCount });
  const draft = store.get();
  if (draft.isCrew && !draft.options.clientId) return store.set({ load: 'loaded' });

  const data = await fetchAll(draft).catch(() => null); // the sheet offers to retry
  if (store.get().loadCount !== loadCount) return;
  // The store is read again here, after the fetch, so ticks changed during the load count, and its
  // `jobs` are still the old ones to compare with.
  store.set(data ? { ...data, ...ticksFor(data.jobs, store.get()), load: 'loaded' } : { load: 'failed' });
}

async function fetchAll({ options, runDate }: Draft) {
  const businessId = requireBusinessId();
  // Messages can be sent even if the seasonal clients or the profile can't be read.
  const [clients, unsubscribedIds, jobs, billing, runs, seasonalClientIds, profile] = await Promise.all([
    fetchClients(businessId, options.clientId),
    fetchUnsubscribedIds(businessId),
    fetchJobs(businessId, options),
    loadPropertyBillingStrict(options.propertyId),
    fetchRunVisits(businessId, daysFrom(runDate, 7)),
    options.clientId ? [] : fetchSeasonalClientIds(businessId).catch(() => []),
    fetchProfile(businessId).catch(() => null),
  ]);
  const times = profile && plannedVisitTimes(runs, profile);
  const businessName = profile?.business_name || t('phase6.serverBusinessFallback');
  return {
    clients: clients.map((client) => ({ ...client, isUnsubscribed: unsubscribedIds.has(client.id) })),
    jobs,
    billing,
    runs,
    seasonalClientIds: new Set(seasonalClientIds),
    plannedTimes: times ? etasIn(times) : {},
    etas: times ? etasIn(visitTimesFromNow(runs, profile)) : {},
    ...(profile && {
      businessName,
      canAnswerMails: !!usableAddress(profile.email),
      postalLine: postalLineOf(profile, businessName),
      savedTexts: normalizeMessageTemplates(profile.message_templates),
    }),
  };
}

const etasIn = (times: ReturnType<typeof plannedVisitTimes>) =>
  Object.fromEntries([...times].flatMap(([id, { time }]) => (time ? [[id, time]] : [])));

/** Ticks new visits if they were moved, or if the client wasn't told of the day. Unticked visits stay unticked. */
function ticksFor(jobs: ComposerJob[], before: Draft) {
  const { isReschedule } = before.options;
  const knownIds = idsOf(before.jobs);
  // With visit a known before, and b (told) and c (not told) new, only c is ticked; in a
  // reschedule it is b and c.
  const toTick = jobs.filter((job) => !knownIds.has(job.id) && (isReschedule || !job.day_told_at));
  // A visit without a client adds no one to the picked clients.
  const movedClientIds = isReschedule ? toTick.flatMap(({ client_id }) => client_id ?? []) : [];
  return {
    selectedJobIds: new Set([...before.selectedJobIds, ...idsOf(toTick)]),
    pickedClientIds: new Set([...before.pickedClientIds, ...movedClientIds]),
  };
}
