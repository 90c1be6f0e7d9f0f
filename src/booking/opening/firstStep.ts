import { getCachedBusinessId } from '@/core/identity';
import { normalizeFrequency } from '@/jobs/frequencies';
import { hasCrew } from '../derived';
import { stepWithoutCrew } from '../stepOrder';
import type { QuoteToBook, Wizard, WizardState } from '../types';
import { fetchPreferredDay, fetchService } from './openingData';

/**
 * Returns the wizard's first step, if the team or the price list decides it. The wizard waits for this: a step that is
 * shown earlier could change under the user's thumb. Never fails.
 */
export async function findFirstStep(w: Wizard, crewLoaded: Promise<void>): Promise<Partial<WizardState>> {
  const { jobToReschedule, initialClient, initialQuote } = w.props;
  const whoOrWhen = () => crewLoaded.then(() => (hasCrew(w) ? 'crew' : stepWithoutCrew(w)));

  if (jobToReschedule) return jobToReschedule.assigned_to ? {} : { step: await whoOrWhen() };
  if (!initialClient || !initialQuote?.items.length) return {};

  const service = await quotedService(initialQuote);
  if (!service?.duration_minutes || service.duration_minutes < 0) return {};
  const duration = String(initialQuote.minutes ?? service.duration_minutes);
  if (initialQuote.seasonalTerms) return { duration, step: await whoOrWhen() };
  if (service.is_one_off) return { duration, isOneOff: true, frequency: null, step: await whoOrWhen() };
  return { duration, defaultFrequency: normalizeFrequency(service.default_frequency), step: 'frequency' };
}

async function quotedService({ seasonalTerms, items }: QuoteToBook) {
  const businessId = getCachedBusinessId();
  const name = seasonalTerms ? seasonalTerms.service_type : items[0]?.description;
  return businessId && name ? fetchService(businessId, name).catch(() => null) : null;
}

/** Reads which day the client of a rescheduled visit prefers: the best days are scored by it. */
export async function loadPreferredDay(w: Wizard): Promise<void> {
  const clientId = w.props.jobToReschedule && w.store.get().client?.id;
  const day = clientId ? await fetchPreferredDay(clientId).catch(() => null) : null;
  const { client } = w.store.get();
  if (day !== null && client && w.isOpen())
    w.store.set({ client: { ...client, preferred_day_of_week: day } });
}
