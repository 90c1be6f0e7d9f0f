import { useCallback, useEffect, useState } from 'react';
import { Temporal } from 'temporal-polyfill';
import { logger } from '@/core/logging/logger';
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
  const [retries, setRetries] = useState(0);
  const [loaded, setLoaded] = useState<{ key: string; workload: QuickAddWorkload }>();
  const [failedKey, setFailedKey] = useState<string>();
  const key = [businessId, fromDate, toDate, retries].join(':');

  useEffect(() => {
    if (!businessId) return;
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout>;
    const load = async (failures: number): Promise<void> => {
      try {
        const workload = await fetchQuickAddWorkload(businessId, fromDate, toDate);
        if (isCurrent) setLoaded({ key, workload });
      } catch (failure) {
        if (!isCurrent) return;
        const wait = RETRY_WAITS_MS[failures];
        if (wait) {
          timer = setTimeout(() => void load(failures + 1), wait);
          return;
        }
        const reason = failure instanceof Error ? failure.message : String(failure);
        logger.logEvent('quickadd_workload_failed', { reason: reason.slice(0, 80) });
        setFailedKey(key);
      }
    };
    void load(0);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
      setFailedKey(undefined);
    };
  }, [key, businessId, fromDate, toDate]);

  const retry = useCallback(() => setRetries((count) => count + 1), []);
  const ready = loaded?.key === key;
  const error = !businessId || failedKey === key;
  return { data: loaded?.workload ?? null, ready, error, loading: !ready && !error, retry };
}

/** The workload of a month such as "2025-04", with a week before and after it. */
export function useMonthWorkload(businessId: string | null | undefined, month: string): WorkloadState {
  const first = Temporal.PlainDate.from(`${month}-01`);
  const from = first.subtract({ days: 7 });
  const to = first.add({ months: 1, days: 6 });
  return useQuickAddWorkload(businessId, from.toString(), to.toString());
}
