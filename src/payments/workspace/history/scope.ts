import { getBusinessDateOffset, getBusinessToday, toDateKey } from '@/core/businessDay';
import { getDateRangeForPeriod, getQuarterDates, type ListPeriod, QUARTER_FILTERS } from '@/tax/periods';
import type { HistoryScope, StatusFilter } from './types';

const LONGEST_SEARCH = 100;

export interface HistoryFilters {
  searchQuery: string;
  filterType: ListPeriod;
  statusFilter: StatusFilter;
}

/** The request for these filters, as of today. */
export function scopeFor(filters: HistoryFilters, fyStartMonth: number): HistoryScope {
  const [p_from, p_to] = daysOf(filters.filterType, fyStartMonth);
  // By whole characters: the database refuses half an emoji.
  const p_search = Array.from(filters.searchQuery.trim()).slice(0, LONGEST_SEARCH).join('');
  return { p_search, p_status: filters.statusFilter, p_from, p_to };
}

/** Equal for two requests of the same list. */
export const scopeKey = ({ p_search, p_status, p_from, p_to }: HistoryScope): string =>
  JSON.stringify([p_search, p_status, p_from, p_to]);

function daysOf(period: ListPeriod, fyStartMonth: number): [string, string] | [null, null] {
  if (period === '30days') {
    const today = getBusinessToday();
    return [getBusinessDateOffset(today, -30), today];
  }
  const quarter = QUARTER_FILTERS.findIndex((id) => id === period);
  const { start, end } =
    quarter < 0 ? getDateRangeForPeriod(period, fyStartMonth) : getQuarterDates(quarter, fyStartMonth);
  return start ? [toDateKey(start), toDateKey(end)] : [null, null];
}
