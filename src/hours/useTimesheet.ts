import { useCallback, useEffect, useRef, useState } from 'react';
import { useOnScreenReturn } from '@/app/ui/useOnScreenReturn';
import { getBusinessToday } from '@/core/businessDay';
import { requireBusinessId } from '@/core/identity';
import { keyOf, lastDayOf, type Range } from './range';
import { canExportTimesheet, isCurrentTimesheetRequest } from './report';
import { loadTimesheetReport } from './reportData';
import type { ReportSection, Viewer } from './types';

interface State {
  sections: ReportSection[];
  /** The key of the loaded range; null until a load has succeeded. */
  loadedKey: string | null;
  isLoading: boolean;
  hasFailed: boolean;
}

/** The range's time sheet. Until it has loaded, the previous one stays. Breaks are loaded only for the owner. */
export function useTimesheet(range: Range, { isOwner, seesPay }: Pick<Viewer, 'isOwner' | 'seesPay'>) {
  const key = keyOf(range);
  const { first } = range;
  const last = lastDayOf(range);
  const [state, setState] = useState<State>({
    sections: [],
    loadedKey: null,
    isLoading: true,
    hasFailed: false,
  });
  const latest = useRef({ number: 0, key });

  const reload = useCallback(async (): Promise<void> => {
    // Another range is on show by now.
    if (latest.current.key !== key) return;
    latest.current.number += 1;
    const { number } = latest.current;
    function settle(change: Partial<State>): void {
      const { number: latestNumber, key: currentKey } = latest.current;
      if (!isCurrentTimesheetRequest(number, latestNumber, key, currentKey)) return;
      setState((before) => ({ ...before, ...change }));
    }

    settle({ isLoading: true, hasFailed: false });
    try {
      const businessId = requireBusinessId();
      const sections = await loadTimesheetReport(businessId, first, last, isOwner, getBusinessToday());
      settle({ sections, loadedKey: key, isLoading: false });
    } catch {
      // The screen reports any failure.
      settle({ isLoading: false, hasFailed: true });
    }
  }, [key, first, last, isOwner]);

  useEffect(() => {
    const request = latest.current;
    request.key = key;
    void reload();
    return () => void (request.number += 1);
    // Rates are read only for viewers who may see pay.
  }, [key, reload, seesPay]);
  // Rates are set on another screen.
  useOnScreenReturn(reload);

  const { sections, loadedKey, isLoading, hasFailed } = state;
  return {
    ...state,
    isOfOtherRange: loadedKey !== null && loadedKey !== key,
    canExport: canExportTimesheet(key, loadedKey, isLoading, hasFailed, sections.length),
    reload,
  };
}

export type Timesheet = ReturnType<typeof useTimesheet>;
