/*
 * Watches the wizard's store and, when a client is chosen, looks up past visits to fill in the
 * service, line and duration. `follow` first takes back a proposal whose client is gone, then
 * starts a lookup if the client to ask for has changed. The conditions are tested again after the
 * lookup, because the owner can type or choose someone else meanwhile.
 */
import { getCachedBusinessId } from '@/core/identity';
import { isNetReachable, withTimeout } from '@/core/net';
import { getCachedJobs } from '@/core/offline/caches';
import { serviceToLine } from '@/invoicing/lines/lineItems';
import { network } from '@/platform/network';
import { bookingUsualService } from '@/jobs/fields/lengths';
import type { Wizard, WizardState } from '../types';
import { fetchLastVisits, checkPendingVisit, READ_MS } from './openingData';

type Work = Pick<WizardState, 'serviceName' | 'lines' | 'duration'>;

const NO_WORK: Work = { serviceName: '', lines: [], duration: '' };

/** Fills in the chosen client's usual work, unless something was typed first. Returns the function that stops this. */
export function proposeUsualServices(w: Wizard): () => void {
  let askedFor: string | null = null;
  let proposed: { clientId: string; work: Work } | null = null;

  function follow(): void {
    if (proposed && w.store.get().client?.id !== proposed.clientId) {
      const { work } = proposed;
      // Cleared first, because the `set` below can bring `follow` back here.
      proposed = null;
      // Otherwise the new client would be booked at the previous client's price.
      if (isUnchanged(w, work)) w.store.set(NO_WORK);
    }
    const clientId = clientToAskFor(w);
    if (clientId === askedFor) return;
    // Set before the lookup starts, so store changes during it don't ask again. A failed lookup
    // isn't repeated until the client to ask for changes.
    askedFor = clientId;
    if (clientId) proposeFor(clientId).catch(() => {});
  }

  async function proposeFor(clientId: string): Promise<void> {
    const work = await propose(w, clientId);
    if (work) proposed = { clientId, work };
  }

  // A preset client may already be in the store, so the first look doesn't wait for a change.
  follow();
  return w.store.subscribe(follow);
}

/** The client whose usual service to look up. Null if the wizard shouldn't propose any. */
function clientToAskFor(w: Wizard): string | null {
  const { jobToReschedule, initialQuote, initialLines, extraForInvoice, seasonalMode, bushData } = w.props;
  const { client, isQuote } = w.store.get();
  const isSaid = jobToReschedule || initialQuote || initialLines || extraForInvoice || bushData?.service_type;
  return isSaid || seasonalMode || isQuote || !w.isOpen() ? null : (client?.id ?? null);
}

/**
 * `lines` is compared by identity, so a rebuilt array counts as an edit. One changed field is
 * enough to keep all three.
 */
const isUnchanged = (w: Wizard, { serviceName, lines, duration }: Work): boolean => {
  const now = w.store.get();
  return now.serviceName === serviceName && now.lines === lines && now.duration === duration;
};

/** Returns what was filled in, or null. */
async function propose(w: Wizard, clientId: string): Promise<Work | null> {
  const usual = await fetchUsualService(clientId);
  const { serviceName, duration, lines } = w.store.get();
  // Spaces alone don't count as typed.
  const isTyped = [serviceName, duration, ...lines.map((line) => line.description)].some((text) =>
    text.trim(),
  );
  if (!usual || isTyped || clientToAskFor(w) !== clientId) return null;
  const name = usual.service_type.trim();
  const work = {
    serviceName: name,
    lines: [serviceToLine({ service_name: name, default_price: usual.price })],
    duration: String(usual.duration_minutes),
  };
  w.store.set(work);
  return work;
}

async function fetchUsualService(clientId: string) {
  const businessId = getCachedBusinessId();
  if (!businessId || !isNetReachable(await withTimeout(network.read(), READ_MS))) return null;
  // If one of these reads fails, nothing is proposed: the error ends in the empty `catch` in
  // `follow`.
  const [hasPending, completed, cached] = await Promise.all([
    checkPendingVisit(businessId, clientId),
    fetchLastVisits(businessId, clientId),
    withTimeout(getCachedJobs(), READ_MS),
  ]);
  // Jobs with changes still waiting on this phone count like a pending visit on the server.
  const hasUnsent = cached
    .filter((job) => job.user_id === businessId && job.client_id === clientId && !job.archived)
    .some((job) => job.status === 'pending_sync' || job._dirty);
  return bookingUsualService(hasPending || hasUnsent, completed);
}
