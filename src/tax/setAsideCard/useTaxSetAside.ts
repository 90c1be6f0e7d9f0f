import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getIsoDateInTz } from '@/core/businessDay';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { fetchReportProfile } from '../loader';
import { rescheduleTaxReminders, syncTaxRemindersOnStart } from '../reminders';
import {
  type DayRange,
  getSetAsideConfig,
  normalisePct,
  recentPastDueRow,
  resolveSetAsidePct,
  type SetAsideConfig,
  type SetAsideWindows,
  setAsideWindows,
  type TaxDueRow,
} from '../setAside';
import { readServerPct, writeSetAsideLocal } from '../setAsideStore';
import type { ReportProfile } from '../types';
import { figuresFor, type SetAsideFigures } from './figures';
import { savePct } from './savePct';

export interface TaxSetAsideState {
  /** "unsupported": no due dates are known for the business's country. */
  status: 'loading' | 'ready' | 'error' | 'unsupported';
  profile: ReportProfile | null;
  cfg: SetAsideConfig | null;
  windows: SetAsideWindows | null;
  /** A payment that was due in the last two weeks. */
  recentPast: TaxDueRow | null;
  /** Null while none is known. */
  pct: number | null;
  /** Only the owner can choose it. */
  canEditPct: boolean;
  remindersOn: boolean;
  includeCrewEstimate: boolean;
  period: SetAsideFigures | null;
  yearToDate: SetAsideFigures | null;
  figuresLoading: boolean;
  figuresError: boolean;
  /** Counts the successful loads. Each clears the figures. */
  version: number;
}

const START: TaxSetAsideState = {
  status: 'loading',
  profile: null,
  cfg: null,
  windows: null,
  recentPast: null,
  pct: null,
  canEditPct: false,
  remindersOn: false,
  includeCrewEstimate: true,
  period: null,
  yearToDate: null,
  figuresLoading: false,
  figuresError: false,
  version: 0,
};

/** What the user has chosen since a load began. The load doesn't overwrite it. */
type Choices = Partial<Pick<TaxSetAsideState, 'pct' | 'remindersOn'>>;

/** What to put aside for income tax, and when it is due. While not `visible`, it loads nothing. */
export function useTaxSetAside(visible: boolean) {
  const [state, setState] = useState(START);
  const change = (part: Partial<TaxSetAsideState>) => setState((before) => ({ ...before, ...part }));
  const member = useRef<{ businessId: string; userId: string } | null>(null);
  /**
   * What the user has chosen since the newest load began. Each load puts a new object here. So an earlier load can tell
   * that it is outdated, and drops its results.
   */
  const choices = useRef<Choices>({});
  const figureLoads = useRef(0);

  const reload = useStableCallback(async (): Promise<void> => {
    const [businessId, userId] = [getCachedBusinessId(), getCachedUserId()];
    if (!visible || !businessId || !userId) return;
    member.current = { businessId, userId };
    const chosen: Choices = {};
    choices.current = chosen;
    const isCurrent = () => choices.current === chosen;
    setState((before) => (before.status === 'ready' ? before : { ...before, status: 'loading' }));
    try {
      const [profile, stored] = await Promise.all([
        fetchReportProfile(businessId),
        loadChoices(businessId, userId),
      ]);
      if (!isCurrent()) return;
      const cfg = getSetAsideConfig(profile.country);
      if (!cfg) {
        setState({ ...START, status: 'unsupported', profile });
        return;
      }
      const pct = normalisePct(stored.pct, cfg);
      if (!('pct' in chosen)) {
        if (stored.push) void savePct(businessId, userId, pct);
        if (stored.adoptServer) void writeSetAsideLocal(businessId, userId, { pct, pctDirty: false });
      }
      const today = getIsoDateInTz(profile.tzid, new Date());
      setState(({ version, figuresLoading }) => ({
        ...START,
        status: 'ready',
        profile,
        cfg,
        windows: setAsideWindows(cfg, today),
        recentPast: recentPastDueRow(cfg, today),
        pct,
        canEditPct: userId === businessId,
        remindersOn: stored.remindersOn,
        includeCrewEstimate: stored.includeCrewEstimate,
        ...chosen,
        figuresLoading,
        version: version + 1,
      }));
      const { country = null, tzid } = profile;
      void syncTaxRemindersOnStart({ businessId, userId, country, tzid, allowed: true });
    } catch {
      if (!isCurrent()) return;
      setState((before) =>
        before.status === 'ready' ? { ...before, figuresError: true } : { ...before, status: 'error' },
      );
    }
  });

  useEffect(() => {
    void reload();
    return () => {
      choices.current = {};
      figureLoads.current += 1;
    };
  }, [visible, reload]);

  const loadFigures = useStableCallback(async (): Promise<void> => {
    const { profile, windows, includeCrewEstimate } = state;
    if (!member.current || !profile || !windows) return;
    const { businessId } = member.current;
    const load = ++figureLoads.current;
    const isCurrent = () => load === figureLoads.current;
    const figuresOf = (days: DayRange) =>
      figuresFor(businessId, profile, days, includeCrewEstimate, isCurrent);
    change({ figuresLoading: true, figuresError: false });
    try {
      // One after the other, as each load reads many rows.
      const period = windows.period && (await figuresOf(windows.period));
      if (!isCurrent()) return;
      const yearToDate = windows.sameWindow ? period : await figuresOf(windows.yearToDate);
      if (isCurrent()) change({ period, yearToDate, figuresLoading: false });
    } catch {
      if (isCurrent()) change({ figuresLoading: false, figuresError: true });
    }
  });

  /** Null removes the percentage. */
  const setPct = useStableCallback(async (value: number | null): Promise<void> => {
    const { cfg, canEditPct } = state;
    if (!member.current || !cfg || !canEditPct) return;
    const pct = normalisePct(value, cfg);
    if (pct === null && value !== null) return;
    choices.current.pct = pct;
    change({ pct });
    await savePct(member.current.businessId, member.current.userId, pct);
  });

  const setReminders = useStableCallback(
    async (enabled: boolean): ReturnType<typeof rescheduleTaxReminders> => {
      const { profile } = state;
      if (!member.current || !profile) return 'unavailable';
      const { businessId, userId } = member.current;
      const { country, tzid } = profile;
      // Stored first: other code may plan the reminders meanwhile, and reads this choice.
      await writeSetAsideLocal(businessId, userId, { remindersOn: enabled });
      const answer = await rescheduleTaxReminders({ enabled, country, tzid, askPermission: enabled });
      const remindersOn = enabled && answer === 'scheduled';
      choices.current.remindersOn = remindersOn;
      change({ remindersOn });
      if (enabled && !remindersOn) await writeSetAsideLocal(businessId, userId, { remindersOn });
      return answer;
    },
  );

  return { state, reload, loadFigures, setPct, setReminders };
}

/** The stored choices, with the percentage that counts: the phone's or the backend's. */
async function loadChoices(businessId: string, userId: string) {
  // Read the phone before the backend. Otherwise, the backend's old percentage would replace a new one that is sent
  // between the two reads.
  // Writing an empty change returns the stored choices, once earlier changes are stored.
  const local = await writeSetAsideLocal(businessId, userId, {});
  const server = await readServerPct(businessId);
  return { ...local, ...resolveSetAsidePct(local, server, userId === businessId) };
}
