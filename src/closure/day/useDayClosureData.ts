import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { whenWritesAnswered } from '@/core/backend/freshness';
import { fetchBusiness } from '@/core/business';
import type { Row } from '@/core/database';
import { getBusinessDateOffset, getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { currentBusinessId } from '@/core/identity';
import { pulseSuccess } from '@/platform/haptics';
import {
  countSkipped,
  fetchNextRun,
  fetchOverdueInvoices,
  fetchSiteTimes,
  fetchUninvoicedJobs,
  type NextRunJob,
  type OverdueInvoiceRow,
  type UninvoicedJob,
} from './closureData';
import { siteTimeOf, type SiteTime } from './siteTime';

interface Options {
  /** Nothing is read while the screen is hidden. */
  visible: boolean;
  /** The day being closed; without it, the business's today */
  viewingDate?: string;
  /** The day's totals as the screen knows them */
  todayData?: { earned: number; completedCount: number };
  /** How many days of finished work are listed, the day itself included */
  uninvoicedWindowDays?: number;
}

interface Billing {
  homeAddress: string | null;
  /** The business's account with the card processor is ready. */
  stripeConnected: boolean;
  profileCountry?: string;
  /** Whether the business wants its clients to pay the card fees */
  profileDefaultPassFees: boolean | null;
  profileInvoiceDelivery: string | null;
  profileTaxRegistered: boolean;
}

interface Findings {
  skippedCount: number;
  timeStats: SiteTime | null;
  nextRunDate: string | null;
  nextRunJobs: NextRunJob[];
  /** A part could not be read: an empty list doesn't mean that there is nothing to do. */
  failed: boolean;
}

export interface DayClosureData extends Billing, Findings {
  /** Also true in the first render of each showing */
  loading: boolean;
  /** The load was started by `reload`, so the earlier data is still there. */
  isRepeated: boolean;
  uninvoicedJobs: UninvoicedJob[];
  setUninvoicedJobs: Dispatch<SetStateAction<UninvoicedJob[]>>;
  overdueInvoices: OverdueInvoiceRow[];
  setOverdueInvoices: Dispatch<SetStateAction<OverdueInvoiceRow[]>>;
  earned: number;
  completedCount: number;
  reload: () => void;
}

const UNKNOWN_BILLING: Billing = {
  homeAddress: null,
  stripeConnected: false,
  profileDefaultPassFees: null,
  profileInvoiceDelivery: null,
  profileTaxRegistered: false,
};

const NOTHING: Findings = {
  skippedCount: 0,
  timeStats: null,
  nextRunDate: null,
  nextRunJobs: [],
  failed: false,
};

/** What is left to do to close a day. Loads each time its screen is shown. */
export function useDayClosureData(options: Options): DayClosureData {
  const { visible, viewingDate, todayData, uninvoicedWindowDays = 30 } = options;
  const day = viewingDate ?? getBusinessToday();
  const [uninvoicedJobs, setUninvoicedJobs] = useState<UninvoicedJob[]>([]);
  const [overdueInvoices, setOverdueInvoices] = useState<OverdueInvoiceRow[]>([]);
  const [billing, setBilling] = useState(UNKNOWN_BILLING);
  const [findings, setFindings] = useState(NOTHING);
  const { load, isRepeated, loading, finish, reload } = useLoadsWhile(
    visible,
    `${day} ${uninvoicedWindowDays}`,
  );

  useEffect(() => {
    if (!visible) return;
    let isWanted = true;
    if (!isRepeated) pulseSuccess();
    void fetchDayToClose(day, uninvoicedWindowDays).then((read) => {
      if (!isWanted) return;
      if (read) {
        // If a reload can't read a part, the earlier data stays.
        if (read.uninvoicedJobs || !isRepeated) setUninvoicedJobs(read.uninvoicedJobs ?? []);
        if (read.overdueInvoices) setOverdueInvoices(read.overdueInvoices);
        if (read.billing) setBilling(read.billing);
        setFindings((before) => ({ ...(isRepeated ? before : NOTHING), ...read.findings }));
      } else {
        setFindings((before) => ({ ...before, failed: true }));
      }
      finish(load);
    });
    return () => void (isWanted = false);
  }, [visible, day, uninvoicedWindowDays, load, isRepeated, finish]);

  return {
    ...billing,
    ...findings,
    loading,
    isRepeated,
    uninvoicedJobs,
    setUninvoicedJobs,
    overdueInvoices,
    setOverdueInvoices,
    earned: finiteOr0(todayData?.earned),
    completedCount: finiteOr0(todayData?.completedCount),
    reload,
  };
}

const finiteOr0 = (value?: number): number => (value !== undefined && Number.isFinite(value) ? value : 0);

/**
 * Counts the loads. When the screen is shown again, `loading` is true at once. Otherwise, the screen would take the
 * earlier list for the new one.
 */
function useLoadsWhile(visible: boolean, subject: string) {
  const wanted = visible ? subject : null;
  const [asked, setAsked] = useState({ wanted: null as string | null, load: 1, isRepeated: false });
  const [finished, finish] = useState(0);
  const next = (load: number, isRepeated: boolean) => ({ wanted, load: load + 1, isRepeated });
  let latest = asked;
  if (wanted !== asked.wanted) {
    latest = wanted === null ? { ...asked, wanted } : next(asked.load, false);
    setAsked(latest);
  }
  return {
    load: latest.load,
    isRepeated: latest.isRepeated,
    loading: finished !== latest.load,
    finish,
    // If the first load is still running, there is no earlier data to keep on show.
    reload: () => setAsked((last) => next(last.load, last.isRepeated || finished === last.load)),
  };
}

/** Null when nobody is signed in. Parts that couldn't be read are missing. */
export async function fetchDayToClose(day: string, windowDays: number) {
  const businessId = currentBusinessId();
  if (!businessId) return null;
  await whenWritesAnswered(); // the last "Done" may still be on its way
  const [uninvoicedJobs, skippedCount, overdueInvoices, profile, siteTimes, nextRun] = await Promise.all([
    unlessFailed(fetchUninvoicedJobs(businessId, getBusinessDateOffset(day, 1 - windowDays), day)),
    unlessFailed(countSkipped(businessId, day)),
    unlessFailed(fetchOverdueInvoices(businessId, day)),
    unlessFailed(fetchBusiness(businessId, 10_000)),
    unlessFailed(fetchSiteTimes(businessId, day)),
    unlessFailed(fetchNextRun(businessId, day)),
  ]);
  return {
    uninvoicedJobs,
    overdueInvoices,
    billing: profile && billingOf(profile),
    findings: {
      ...(skippedCount !== undefined && { skippedCount }),
      ...(siteTimes && { timeStats: siteTimeOf(siteTimes, resolveBusinessTz()) }),
      ...(nextRun !== undefined && { nextRunDate: nextRun?.date ?? null, nextRunJobs: nextRun?.jobs ?? [] }),
      failed: [uninvoicedJobs, skippedCount, overdueInvoices, profile, nextRun].includes(undefined),
    },
  };
}

async function unlessFailed<Data>(read: Promise<Data>): Promise<Data | undefined> {
  try {
    return await read;
  } catch (failure) {
    console.warn('A part of the day to close could not be read', failure);
    return undefined;
  }
}

const billingOf = (profile: Row<'profiles'>): Billing => ({
  homeAddress: profile.home_address || null,
  stripeConnected: profile.stripe_onboarded && !!profile.stripe_account_id,
  profileCountry: profile.country || undefined,
  profileDefaultPassFees: profile.default_pass_fees,
  profileInvoiceDelivery: profile.default_invoice_delivery,
  profileTaxRegistered: profile.is_gst_registered === true,
});
