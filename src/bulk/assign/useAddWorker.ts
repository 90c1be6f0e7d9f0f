import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { loadTeamDirectory, type TeamMember } from '@/core/teamDirectory';
import { t } from '@/i18n/messages';
import type { MemberDay } from './assignData';
import { changeRunHelper, type DayJob, jobsWithChangeableHelper } from './runHelper';
import type { Worker } from './types';

const DIRECTORY_MS = 10_000;

export interface AddWorkerOptions extends Omit<MemberDay, 'memberId'> {
  /** The member whose run it is, not always the business's owner. */
  ownerId: string;
  /** The pending jobs of every member. */
  dayPendingJobs: readonly DayJob[];
  isOffline: boolean;
  onApplied: () => void;
}

export type ColoredWorker = Worker & { color: string | null };

const memberOf = ({ user_id, display_name, color }: TeamMember): ColoredWorker => ({
  id: user_id,
  name: display_name ?? '',
  color,
});

export type AddWorkerState = ReturnType<typeof useAddWorker>;

/** The state of one opening of the page that adds a helper to a run. */
export function useAddWorker(options: AddWorkerOptions) {
  const { businessId, ownerId: memberId, scheduledDate, dayPendingJobs, isOffline, onApplied } = options;
  const runKey: MemberDay = { businessId, memberId, scheduledDate };
  const { data, failure, reload } = useLoad(
    () => loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: DIRECTORY_MS }),
    [businessId],
  );
  const [picked, setPicked] = useState<ColoredWorker | null>(null);
  const [replaces, setReplaces] = useState(false);
  const [result, setResult] = useState('');
  const [error, setError] = useState('');
  const [isBusy, whileBusy] = useBusy();

  const team = data?.map(memberOf) ?? [];
  const run = jobsWithChangeableHelper(dayPendingJobs, runKey);
  const helped = run.find((job) => job.helper_id);
  const known = team.find(({ id }) => id === helped?.helper_id);

  const apply = (helper: Worker) =>
    whileBusy(async () => {
      setError('');
      try {
        setResult(await changeRunHelper({ ...runKey, run, helper, replaces, isOffline }));
        onApplied();
      } catch (refusal) {
        setError(humanizeDbError(refusal, t('common.somethingWrongRetry')));
      }
    });

  return {
    run,
    isLoading: !data && !failure,
    /** Why the team could not be read, or empty. */
    failure,
    reload,
    members: team.filter(({ id }) => id !== memberId),
    currentHelper: helped && {
      id: helped.helper_id,
      name: known?.name || helped.helper_name || t('runHeader.awWorkerFallback'),
      color: known?.color ?? null,
    },
    picked,
    pick(member: ColoredWorker | null): void {
      setReplaces(false);
      setError('');
      setPicked(member);
    },
    replaces,
    setReplaces,
    apply,
    isBusy,
    result,
    error,
  };
}
