import { bankFeedCountry } from '@/app/bankFeedRegion';
import { trackFreshness, whenNoRequestRuns } from '@/core/backend/freshness';
import { getCachedBusinessId, getCachedRole, getCachedUserId, isOperator, isOwner } from '@/core/identity';
import { isNetReachable } from '@/core/net';
import { canSeeFinances } from '@/core/permissions';
import { subscribeHoursRequests } from '@/hours/requestChanges';
import { subscribeSetupDismissals } from '@/app/firstRun/checklist';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { network } from '@/platform/network';
import type { Rights } from '@/app/attention/counts';
import { countAttention, type AttentionFindings, type AttentionViewer, NOTHING_FOUND } from './needsYouData';

export const currentRights = (): Rights => ({
  isCrew: isOperator(),
  isOwner: isOwner(),
  seesFinances: canSeeFinances(),
  hasBankFeed: bankFeedCountry() !== null,
});

function currentMember(): AttentionViewer | null {
  const [userId, businessId] = [getCachedUserId(), getCachedBusinessId()];
  if (!userId || !businessId || getCachedRole() === 'deactivated') return null;
  return { userId, businessId, ...currentRights() };
}

const idOf = (member: AttentionViewer | null) => member && `${member.businessId}:${member.userId}`;

const REFRESH_MS = 60_000;

/** Counts what waits for the signed-in member. */
export function createCounting(publish: (change: (before: AttentionFindings) => AttentionFindings) => void) {
  let foundFor: string | null = null;
  let countOthers = (): void => {};
  /** The member's first count. Undefined from the second count on. */
  let first: { isFresh: () => boolean; ended: Promise<unknown> } | undefined;

  async function count(): Promise<void> {
    const member = currentMember();
    const id = idOf(member);
    const isFirst = id !== foundFor;
    if (isFirst) publish(() => NOTHING_FOUND);
    foundFor = id;
    if (!member) return;
    const isFresh = trackFreshness();
    countOthers();
    // At the start, the first screen loads before the bell's many requests: otherwise a tap on a job would wait for
    // seconds.
    const finding = (isFirst ? whenNoRequestRuns() : Promise.resolve()).then(() => countAttention(member));
    first = isFirst ? { isFresh, ended: finding } : undefined;
    const news = await finding;
    // Somebody else may have signed in meanwhile.
    if (idOf(currentMember()) === id) publish((before) => ({ ...before, ...news }));
  }

  const [refresh, cancel] = oneAtATime(count);
  const recount = () => void refresh();

  /** Without a network, the many requests would only fail. */
  async function recountIfOnline(): Promise<void> {
    if (await network.read().then(isNetReachable, () => true)) recount();
  }

  async function refreshIfStale(): Promise<void> {
    if (first?.isFresh()) {
      const { isFresh, ended } = first;
      await ended;
      if (isFresh()) return;
    }
    await refresh();
  }

  return {
    refresh,
    refreshIfStale,
    /**
     * Sets a function that runs at each counting, for numbers that aren't counted here, such as that of the bank
     * payments.
     */
    alongside(next: () => void): void {
      countOthers = next;
    },
    start(): () => void {
      const timer = setInterval(() => void recountIfOnline(), REFRESH_MS);
      const stops = [
        onAppStateChange((state) => state === 'active' && recount()),
        subscribeSetupDismissals(recount),
        subscribeHoursRequests(recount),
      ];
      return () => {
        clearInterval(timer);
        for (const stop of stops) stop();
        cancel();
      };
    },
  };
}

/**
 * Never runs the task twice at the same time: however many calls come during a run, the task runs once more after it.
 * Doesn't start the task while the app is in the background.
 */
function oneAtATime(task: () => Promise<void>) {
  let running: Promise<void> | undefined;
  let isWanted = false;

  async function run(): Promise<void> {
    await Promise.resolve(); // views that appear together ask together: one load serves them
    while (isWanted && getAppState() !== 'background') {
      isWanted = false;
      await task().catch(() => {});
    }
    running = undefined;
  }
  /** Resolves when nothing is left to do. Never fails. */
  async function ask(): Promise<void> {
    if (getAppState() === 'background') return;
    isWanted = true;
    await (running ??= run());
  }
  const cancel = (): void => void (isWanted = false);
  return [ask, cancel] as const;
}
