import { daysFrom as daysInRow, isIsoDay } from '@/core/businessDay';
import { storage } from '@/platform/storage';
import { currentRecorderOwner, LEGS_KEY, LEGS_MISSING_KEY, parseJson, stillOwns } from './recorderKeys';

// The days whose recorded drives the phone may have lost. On these days, no recorded distance is used.

export interface LegEvidenceGaps {
  /** No day's recordings can be trusted. */
  all: boolean;
  days: Set<string>;
}

const MOST_DAYS = 400;
const DAY_MS = 24 * 60 * 60 * 1000;

const parseList = (text: string): unknown[] | null => {
  const list = parseJson(text);
  return Array.isArray(list) ? list : null;
};

export const parseMissingDays = (text: string | null | undefined): string[] =>
  (parseList(text ?? '[]') ?? []).filter(isIsoDay);

export const addMissingDays = (
  stored: readonly string[],
  added: readonly string[],
  cutoff: string,
): string[] => [...new Set([...stored, ...added])].filter((day) => day >= cutoff).sort();

/** The days from `first` to `last`, at most 400. None if `last` is earlier */
export function daysFrom(first: string, last: string): string[] {
  if (!isIsoDay(first) || !isIsoDay(last) || last < first) return [];
  const count = Math.round((Date.parse(last) - Date.parse(first)) / DAY_MS) + 1;
  return daysInRow(first, Math.min(count, MOST_DAYS));
}

/** No gaps if the recordings aren't the signed-in owner's */
export async function readLegEvidenceGaps(): Promise<LegEvidenceGaps> {
  const owner = currentRecorderOwner();
  const none = { all: false, days: new Set<string>() };
  if (!(await stillOwns(owner))) return none;
  try {
    const [legs, missing] = await Promise.all([storage.get(LEGS_KEY), storage.get(LEGS_MISSING_KEY)]);
    if (!(await stillOwns(owner))) return none;
    return { all: legs !== null && !parseList(legs), days: new Set(parseMissingDays(missing)) };
  } catch {
    return { ...none, all: await stillOwns(owner) };
  }
}
