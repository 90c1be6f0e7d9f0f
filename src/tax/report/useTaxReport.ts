import { NavigationContext } from '@react-navigation/native';
import { use, useRef, useState } from 'react';
import { useRefetchOnAppWake } from '@/app/appWake';
import { useOnScreenReturn } from '@/app/useScreenLoad';
import { useCurrentDay } from '@/app/ui/useCurrentDay';
import { useLoad } from '@/app/ui/useLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { currentBusinessId } from '@/core/identity';
import { getBusinessToday, monthOf } from '@/core/businessDay';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { fetchReportProfile, loadTaxReport, type ReportRequest } from '../loader';
import { type DayRange, periodRange, type ReportPeriod, validRange } from './periodRange';
import type { ReportProfile, TaxReport } from '../types';

export interface LoadedReport {
  businessId: string;
  /** `isRegistered` is also true if the business charged tax in the report's period, but isn't registered now. */
  profile: ReportProfile;
  report: TaxReport;
  range: DayRange;
}

interface Known {
  profile?: ReportProfile;
  loaded?: LoadedReport;
}

/** The report of a period, which reloads when the user returns to the screen or to the app. */
export function useTaxReport(...period: Parameters<typeof usePeriodReport>) {
  const result = usePeriodReport(...period);
  const screen = use(NavigationContext);
  useOnScreenReturn(result.reload);
  // A covered screen reloads once the user comes back to it.
  useRefetchOnAppWake(
    () => screen?.isFocused() !== false && result.refresh(),
    () => {},
  );
  return result;
}

/**
 * The report of a period. "custom" loads no report until the typed `first` and `last` are two dates in order. `crewOf`
 * must not change between renders.
 */
export function usePeriodReport(
  period: ReportPeriod,
  first: string,
  last: string,
  crewOf?: ReportRequest['crewOf'],
) {
  const businessId = currentBusinessId();
  const { seePay } = useOfficePermissions();
  const [revision, setRevision] = useState(0);
  // Reloads each month: a new month may begin a new financial year, and so change "This year".
  const month = useCurrentDay(() => monthOf(getBusinessToday()));
  const known = useRef<Known>({});

  async function load(isCurrent: () => boolean) {
    const result = () => ({ ...known.current, revision });
    const before = known.current.profile;
    if (before && !rangeOf(before, period, first, last)) return result();

    const profile = await fetchReportProfile(businessId);
    if (isCurrent()) known.current = { ...known.current, profile };
    const range = rangeOf(profile, period, first, last);
    if (!range) return result();
    const report = await loadTaxReport({
      businessId,
      profile,
      ...range,
      includeCrew: seePay,
      crewOf,
      isCurrent,
    });
    if (report) {
      const { isRegistered } = report;
      known.current = {
        profile,
        loaded: { businessId, profile: { ...profile, isRegistered }, report, range },
      };
    }
    return result();
  }
  // A new `revision` hides the old figures until the report has loaded.
  // eslint-disable-next-line react/exhaustive-deps -- a new month only asks for another load
  const loads = useLoad(load, [businessId, period, first, last, seePay, revision, month]);
  const { data, latest, failure } = loads;
  const reload = () => setRevision((before) => before + 1);
  const [refreshes, setRefreshes] = useState(0);
  const refresh = useStableCallback(async () => {
    const before = known.current.loaded;
    await loads.reload();
    if (known.current.loaded !== before) setRefreshes((count) => count + 1);
  });

  const { profile, loaded } = data ?? latest ?? {};
  const range = profile && rangeOf(profile, period, first, last);
  const isOfPeriod = loaded?.range.startKey === range?.startKey && loaded?.range.endKey === range?.endKey;
  const shown = (data && range && isOfPeriod && loaded) || null;
  return {
    /** Null until the period's report has loaded. */
    shown,
    /** The period's days. While no two dates are typed for "custom", those of the last report. */
    days: range ?? loaded?.range,
    profile,
    isLoading: !data && !failure,
    /** An error message, or empty. */
    failure: failure && t(failure === 'report_incomplete' ? 'tax.reportIncomplete' : 'phase7.taxLoadFailed'),
    reload,
    /** Reloads, but keeps the figures until the new ones are there. */
    refresh,
    /** After a failure. Figures that are shown stay. */
    retry: shown ? refresh : reload,
    /** Changes whenever what is loaded beside the report must load again too. */
    revision: revision + refreshes,
  };
}

const rangeOf = ({ cfg, tzid }: ReportProfile, period: ReportPeriod, first: string, last: string) =>
  validRange(periodRange(period, cfg.fyStartMonth, tzid, first, last));
