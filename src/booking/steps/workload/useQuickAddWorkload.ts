import { Temporal } from 'temporal-polyfill';
import { useLoad } from '@/app/ui/useLoad';
import { logger } from '@/core/logging/logger';
import { messageOf, pause } from '@/core/net';
import { fetchQuickAddWorkload, type QuickAddWorkload } from '@/scheduling/quickAddWorkload';

const RETRY_WAITS_MS = [600, 1500];

export interface WorkloadState {
  /** The last loaded data. While `ready` is false, it comes from an earlier request, which may be for other days. */
  data: QuickAddWorkload | null;
  ready: boolean;
  error: boolean;
  loading: boolean;
  retry: () => void;
}

/** A failed read is repeated twice before `error` is set. */
export function useQuickAddWorkload(
  businessId: string | null | undefined,
  fromDate: string,
  toDate: string,
): WorkloadState {
  const key = [businessId, fromDate, toDate].join();
  const { latest, failure, reload } = useLoad(
    async (isCurrent) => {
      if (!businessId) throw new Error('No business');
      return { key, workload: await fetchPatiently(isCurrent, businessId, fromDate, toDate) };
    },
    [key, businessId, fromDate, toDate],
  );
  // Days that were loaded last are ready at once when the user turns back to them.
  const ready = latest?.key === key;
  const error = !businessId || !!failure;
  return {
    data: latest?.workload ?? null,
    ready,
    error,
    loading: !ready && !error,
    retry: () => void reload(),
  };
}

async function fetchPatiently(
  isCurrent: () => boolean,
  ...asked: Parameters<typeof fetchQuickAddWorkload>
): Promise<QuickAddWorkload> {
  for (const wait of RETRY_WAITS_MS) {
    const workload = await fetchQuickAddWorkload(...asked).catch(() => pause(wait));
    if (workload) return workload;
    if (!isCurrent()) throw new Error('Other days are on screen');
  }
  return fetchQuickAddWorkload(...asked).catch((failure: unknown) => {
    if (isCurrent()) logger.logEvent('quickadd_workload_failed', { reason: messageOf(failure).slice(0, 80) });
    throw failure;
  });
}

/** The workload of a month such as "2025-04", with a week before and after it. */
export function useMonthWorkload(businessId: string | null | undefined, month: string): WorkloadState {
  const first = Temporal.PlainDate.from(`${month}-01`);
  const from = first.subtract({ days: 7 });
  const to = first.add({ months: 1, days: 6 });
  return useQuickAddWorkload(businessId, from.toString(), to.toString());
}
