import { trackFreshness } from '@/core/backend/freshness';
import { createListeners } from '@/core/store';
import type { SavedClient } from '../../types';
import { authorityOf, withPause } from '../autopay/authority';
import { loadDetails, type ShowDetails } from './loadDetails';
import type { ClientDetails } from './types';

const AT_FIRST: ClientDetails = {
  client: null,
  jobs: [],
  quotes: [],
  userProfile: null,
  authority: authorityOf(null, null),
  properties: { rows: [], loading: true, failed: false },
  invoices: { rows: [], loading: true, failed: false },
  loading: true,
  refreshing: false,
  error: null,
  isIncomplete: false,
};

type Change = Parameters<ShowDetails>[0];

interface Load {
  done?: Promise<void>;
  /** False once a new load is needed, such as after a write from this phone. */
  isFresh: () => boolean;
  /** The user's changes since the load began, applied again over its results. */
  patches: Change[];
}

/** The data of one client's page. Of several loads, only the newest changes it. */
export function createDetailsStore(businessId: string, clientId: string) {
  let details = AT_FIRST;
  let running: Load | null = null;
  const { subscribe, notify } = createListeners();

  function apply(...changes: Change[]): void {
    const changed = changes.reduce((held, change) => ({ ...held, ...change(held) }), details);
    details = keepingUnchanged(details, changed);
    notify();
  }

  function startLoad(): void {
    const load: Load = { isFresh: trackFreshness(), patches: [] };
    running = load;
    const show: ShowDetails = (change) => running === load && apply(change, ...load.patches);
    load.done = loadDetails(businessId, clientId, show).then(() => {
      if (running !== load) return;
      running = null;
      if (details.refreshing) apply(() => ({ refreshing: false }));
    });
  }

  /** Starts a load, or waits for the running one if that is fresh. Never throws. */
  async function refetch(): Promise<void> {
    if (!clientId) return;
    const isJoining = running?.isFresh();
    if (!isJoining) apply(({ client }) => ({ error: null, loading: !client }));
    apply(({ client }) => ({ refreshing: !!client }));
    if (!isJoining) startLoad();
    while (running) await running.done;
  }

  function patch(change: Change): void {
    running?.patches.push(change);
    apply(change);
  }

  return {
    get: () => details,
    subscribe,
    refetch,
    /** Like `refetch`, but always loads: for a member whose rights have changed. */
    reload(): Promise<void> {
      running = null;
      return refetch();
    },
    /** Loads without a spinner. Never replaces a running load, or no load would finish on a weak signal. */
    poll: (): void => {
      if (clientId && !running) startLoad();
    },
    /** Only on the page, not in the database. */
    updateClient: (fields: Partial<SavedClient>) =>
      patch(({ client }) => ({ client: client && { ...client, ...fields } })),
    /** Only on the page, not in the database. */
    updateAuthority: (isPaused: boolean) =>
      patch(({ authority }) => ({ authority: withPause(authority, isPaused) })),
  };
}

function keepingUnchanged(held: ClientDetails, next: ClientDetails): ClientDetails {
  const unchanged = Object.entries(held).filter(([field, value]) => {
    const nextValue = next[field as keyof ClientDetails];
    return nextValue === value || JSON.stringify(nextValue) === JSON.stringify(value);
  });
  return { ...next, ...Object.fromEntries(unchanged) };
}
