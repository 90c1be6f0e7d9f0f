import { useEffect, useState } from 'react';
import { crewShiftHours } from '@/hours/crewShiftHours';
import { getCachedBusinessId, getCachedTzid } from '@/core/identity';
import type { CrewTimes } from '@/hours/crewTimes';
import { nowIn } from '@/core/clock';
import { useRefetchOnAppWake } from '@/app/appWake';
import { fetchCrewDay } from './crewData';
import type { Team } from '@/hours/crewRows';

interface Loaded extends Team {
  /** The day to which `shiftHours`, `formerStays` and `clockedOn` belong. */
  date?: string;
  /** The key of the request that ended last. */
  request?: string;
  failed: 'rates' | 'directory' | null;
}

const NO_HOURS: Pick<Team, 'shiftHours' | 'formerStays' | 'clockedOn'> = {
  shiftHours: new Map(),
  formerStays: [],
  clockedOn: new Set(),
};
const NOTHING: Loaded = { ...NO_HOURS, directory: new Map(), rates: new Map(), failed: null };

/**
 * The team's colours, rates and hours of a day. A failed read keeps the old colours and hours, but not the rates.
 * Reloads when the app wakes, and when the user comes back from another screen, which may have changed them.
 */
export function useCrewDay(date: string, seePay: boolean, isActive: boolean) {
  const businessId = getCachedBusinessId();
  const [loaded, setLoaded] = useState(NOTHING);
  const [reloads, setReloads] = useState(0);
  const request = [date, seePay, reloads].join();
  const reload = () => setReloads((count) => count + 1);
  // Routine wake events, as at the app's start, need no second load.
  useRefetchOnAppWake(reload, () => {});

  useEffect(() => {
    if (!businessId || !isActive) return;
    let isWanted = true;
    void fetchCrewDay(businessId, date, seePay).then(({ rates, times, members }) => {
      if (!isWanted) return;
      setLoaded((before) => ({
        ...onDay(before, date),
        ...(times && hoursOf(times, date)),
        ...(members && { directory: new Map(members.map((member) => [member.user_id, member])) }),
        rates: rates ?? NOTHING.rates,
        failed: (!rates && 'rates') || (!members && 'directory') || null,
        request,
      }));
    });
    return () => void (isWanted = false);
  }, [businessId, date, seePay, isActive, request]);

  return {
    team: onDay(loaded, date),
    failed: loaded.failed,
    isLoading: !!businessId && loaded.request !== request,
    reload,
  };
}

const onDay = (loaded: Loaded, date: string): Loaded =>
  loaded.date === date ? loaded : { ...loaded, ...NO_HOURS, date };

const hoursOf = ({ shifts, formerStays }: CrewTimes, date: string): typeof NO_HOURS => ({
  formerStays,
  shiftHours: crewShiftHours(shifts, date, nowIn(getCachedTzid())),
  clockedOn: new Set(
    shifts.filter((shift) => shift.clock_in && !shift.clock_out).map((shift) => shift.user_id),
  ),
});
