import { useScreenLoad } from '@/app/useScreenLoad';
import { getBusinessToday } from '@/core/businessDay';
import { requireBusinessId } from '@/core/identity';
import { keyOf, lastDayOf, type Range } from './range';
import { canExportTimesheet } from './report';
import { loadTimesheetReport } from './reportData';
import type { ReportSection, Viewer } from './types';

const NONE: { key: string | null; sections: ReportSection[] } = { key: null, sections: [] };

/** The range's time sheet. Until it has loaded, the previous one stays. Breaks are loaded only for the owner. */
export function useTimesheet(range: Range, { isOwner, seesPay }: Pick<Viewer, 'isOwner' | 'seesPay'>) {
  const key = keyOf(range);
  const { latest, failure, isLoading, reload } = useScreenLoad(async () => {
    const [businessId, last] = [requireBusinessId(), lastDayOf(range)];
    const sections = await loadTimesheetReport(businessId, range.first, last, isOwner, getBusinessToday());
    return { key, sections };
    // eslint-disable-next-line react/exhaustive-deps -- rates are read only for viewers who may see pay
  }, [key, isOwner, seesPay]);

  const { key: loadedKey, sections } = latest ?? NONE;
  const hasFailed = !!failure && !isLoading;
  return {
    sections,
    /** The key of the loaded range; null until a load has succeeded. */
    loadedKey,
    isLoading,
    hasFailed,
    isOfOtherRange: loadedKey !== null && loadedKey !== key,
    canExport: canExportTimesheet(key, loadedKey, isLoading, hasFailed, sections.length),
    reload,
  };
}

export type Timesheet = ReturnType<typeof useTimesheet>;
