import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { confirmDialog } from '@/core/dialogs';
import { t, type TextKey } from '@/i18n/messages';
import { loadMileageContext } from '@/utils/mileage/context';
import { isMileageCountry } from '@/utils/mileage/country';
import { clampDay, rebuildPlan, weekRange } from '@/utils/mileage/dates';
import type { RecordedLeg } from '@/utils/mileage/dayPlan';
import { canManageMileage } from '@/utils/mileage/member';
import { readStops } from '@/utils/mileage/phoneStops';
import { MAX_REBUILD_DAYS, rebuildMileageDays, type RebuildResult } from '@/utils/mileage/rebuild';
import { currentMileageTaxYear, mileageTaxYear } from '@/utils/mileage/rates';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { readRecordedLegs } from '@/utils/mileage/recorder/control';
import { ensureMileageStarted, saveHomeOffice } from '@/utils/mileage/settingsData';
import { businessToday } from '@/utils/mileage/totals';
import { loadTrips } from '@/utils/mileage/tripData';
import type { PhoneStop } from '@/utils/mileage/tripStops';

interface Week {
  /** The context with which it was loaded */
  ctx: MileageContext;
  /** The week's Monday */
  start: string;
  rows: MileageTrip[];
  stops: PhoneStop[];
}

interface Log {
  ctx: MileageContext | null;
  /** The day whose trips are shown */
  day: string | null;
  week: Week | null;
  weekLoads: number;
  isLoading: boolean;
  failure: TextKey | null;
  /** Some days couldn't be rebuilt. */
  isIncomplete: boolean;
}

const UNREAD: Log = {
  ctx: null,
  day: null,
  week: null,
  weekLoads: 0,
  isLoading: true,
  failure: null,
  isIncomplete: false,
};

interface LoadOptions {
  /** Rebuilds the automatic trips, if the member may do that. */
  rebuild?: boolean;
  /** Loads the context again. */
  fresh?: boolean;
  /** Without a spinner */
  quiet?: boolean;
  day?: string;
  /** Replaces the known context. */
  context?: MileageContext;
}

/** The log's viewed day and its week, loaded whenever the screen gets the focus. `link` names the day to open. */
export function useMileageLog(link: { day: string } | undefined) {
  const [log, setLog] = useState(UNREAD);
  // The latest state, for running loads: a newer load or a tap may have changed it since the last render.
  const latest = useRef(UNREAD);
  const loads = useRef(0);
  const isRecentPending = useRef(true);
  /** The Monday of the week whose trips were built last */
  const builtWeek = useRef<string>(undefined);
  function buildAnew(): void {
    isRecentPending.current = true;
    builtWeek.current = undefined;
  }

  const show = useCallback((change: Partial<Log>): void => {
    latest.current = { ...latest.current, ...change };
    setLog(latest.current);
  }, []);

  const load = useStableCallback(async (options: LoadOptions = {}): Promise<void> => {
    const number = ++loads.current;
    const isCurrent = () => number === loads.current;
    show({ failure: null, ...(!options.quiet && { isLoading: true }) });
    try {
      await loadInSteps(options, isCurrent);
    } catch {
      if (isCurrent()) show({ failure: 'mileage.loadFailed' });
    }
    if (isCurrent()) show({ isLoading: false });
  });

  async function loadInSteps(options: LoadOptions, isCurrent: () => boolean): Promise<void> {
    const { rebuild = true, fresh } = options;
    const known = fresh ? null : (options.context ?? latest.current.ctx);
    const ctx = await withStartedLog(known ?? (await loadMileageContext()));
    if (!isCurrent()) return;
    show({ ctx });
    if (!isMileageCountry(ctx.country)) return;

    const today = businessToday(ctx.tz);
    const day = clampDay(options.day ?? latest.current.day, today);
    show({ day });
    const mayRebuild = rebuild && canManageMileage(ctx);
    const { start, end } = weekRange(day);
    const plan = rebuildPlan(day, today, {
      // The report asks the user to open weeks with missing trips, which are then built here.
      week: mayRebuild && builtWeek.current !== start,
      lastDays: mayRebuild && isRecentPending.current ? MAX_REBUILD_DAYS : 0,
    });
    const legs = mayRebuild ? await readRecordedLegs() : [];
    if (!isCurrent()) return;
    if (mayRebuild) {
      const { failed } = await rebuildDays(ctx, plan.now, legs);
      if (!isCurrent()) return;
      show({ isIncomplete: failed > 0 });
    }

    const [rows, stops] = await Promise.all([loadTrips(ctx, start, end), readStops().catch(() => [])]);
    if (!isCurrent()) return;
    const weekLoads = latest.current.weekLoads + 1;
    show({ week: { ctx, start, rows, stops }, weekLoads, isLoading: false });

    if (!plan.later.length) return;
    isRecentPending.current = false;
    builtWeek.current = start;
    const { written, failed } = await rebuildDays(ctx, plan.later, legs);
    if (failed) buildAnew(); // so that the next try fills in all days
    if (!isCurrent()) return;
    if (failed) show({ isIncomplete: true });
    if (written) await load({ rebuild: false, quiet: true });
  }

  const followed = useRef<typeof link>(undefined);
  useFocusEffect(
    useCallback(() => {
      const isNew = link !== followed.current;
      followed.current = link;
      void load({ fresh: true, ...(isNew && link) });
    }, [load, link]),
  );
  useEffect(() => () => void (loads.current += 1), []);

  return {
    ...log,
    load,
    goToDay(picked: string): void {
      const { ctx, day, week } = latest.current;
      if (!ctx) return;
      const next = clampDay(picked, businessToday(ctx.tz));
      if (next === day) return;
      show({ day: next });
      void load({ day: next, quiet: week?.start === weekRange(next).start });
    },
    async saveStartPlace(isBusinessPlace: boolean): Promise<boolean> {
      const { ctx } = latest.current;
      if (!ctx) return false;
      try {
        const alsoEarlier = await holdsForEarlier(ctx, isBusinessPlace);
        const settings = await saveHomeOffice(ctx, isBusinessPlace, alsoEarlier);
        buildAnew(); // days that are being built may still use the old answer
        void load({ context: { ...(latest.current.ctx ?? ctx), settings } });
        return true;
      } catch {
        show({ failure: 'mileage.saveFailed' });
        return false;
      }
    },
  };
}

/** Whether the answer about the start place also changes drives that are logged already. The first answer does. */
async function holdsForEarlier({ settings, country, tz }: MileageContext, answer: boolean): Promise<boolean> {
  const before = settings?.home_office ?? null;
  if (before === null || before === answer) return before === null;
  const { label } = mileageTaxYear(country, currentMileageTaxYear(country, businessToday(tz)));
  return confirmDialog({
    title: t('mileage.homeOfficeEarlier'),
    message: t('mileage.homeOfficeEarlierBody', { year: label }),
    confirmText: t('mileage.homeOfficeEarlierYes'),
    cancelText: t('mileage.homeOfficeEarlierNo'),
  });
}

/** If the log can't be started now, the next load tries again. */
async function withStartedLog(ctx: MileageContext): Promise<MileageContext> {
  if (!isMileageCountry(ctx.country)) return ctx;
  const settings = await ensureMileageStarted(ctx).catch(() => ctx.settings);
  return settings === ctx.settings ? ctx : { ...ctx, settings };
}

/** Rebuilds the days in groups: a single rebuild would leave the oldest days out. */
async function rebuildDays(
  ctx: MileageContext,
  days: string[],
  legs: RecordedLeg[],
): Promise<Pick<RebuildResult, 'written' | 'failed'>> {
  const total = { written: 0, failed: 0 };
  for (let first = 0; first < days.length; first += MAX_REBUILD_DAYS) {
    const some = days.slice(first, first + MAX_REBUILD_DAYS);
    const { written, failed } = await rebuildMileageDays(ctx, some, legs).catch(() => ({
      written: 0,
      failed: 1,
    }));
    total.written += written;
    total.failed += failed;
  }
  return total;
}
