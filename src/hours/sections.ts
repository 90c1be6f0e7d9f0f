import type { ClockEntry, TimesheetJob, TimesheetMember, TimesheetSection } from './types';

const NOT_BUILT = 'not built yet';

export function rangeDays(_first: string, _last: string): string[] {
  throw new Error(NOT_BUILT);
}

export function buildSections(
  _members: readonly TimesheetMember[],
  _jobs: readonly TimesheetJob[],
  _entries: readonly ClockEntry[],
  _expectedDays: readonly string[] = [],
  _lastDay?: string,
): TimesheetSection[] {
  throw new Error(NOT_BUILT);
}
