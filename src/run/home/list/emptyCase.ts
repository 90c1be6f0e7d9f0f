import type { StatusTab } from '../types';

interface Facts {
  counts: Record<'pending' | 'completed', number>;
  /** Whether the viewed day's jobs were read. Before that, an empty list doesn't mean that there are none. */
  hasDayJobs: boolean;
  isLoading: boolean;
  /** The phone's copy may lack jobs. */
  isOffline: boolean;
  profile: { business_name?: string | null } | null;
  activeClientCount: number | null;
  isGuideActive: boolean;
}

export type EmptyCase = ReturnType<typeof emptyCaseOf>;

/** What a tab without jobs says. */
export function emptyCaseOf(tab: StatusTab, facts: Facts) {
  const { counts, hasDayJobs, isLoading, isOffline, profile, activeClientCount, isGuideActive } = facts;
  if (tab === 'completed') return 'nothingCompleted';
  if (tab === 'skipped') return 'nothingSkipped';
  if (counts.completed && !counts.pending) return 'allDone';
  if (!hasDayJobs) return isLoading ? 'loading' : 'unknown';
  if (isOffline) return 'unknown';
  if (!profile) return 'loading';
  if (!profile.business_name) return 'noBusiness';
  if (activeClientCount !== 0) return 'noJobs';
  return isGuideActive ? 'guided' : 'noClients';
}
