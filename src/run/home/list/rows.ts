import type { RunRow } from '@/scheduling/dayRun';
import type { HomeJob } from '../types';

// The three tabs share one list, so that what stands above it stays mounted when the tab changes.

export type ListRow = { key: string } & (
  | { kind: 'tabs' | 'tools' | 'empty' }
  | { kind: 'pending'; entry: RunRow; index: number }
  | { kind: 'completed' | 'skipped'; job: HomeJob }
  | { kind: 'day'; day: string }
);

// The key names the tab, so that a job that changes its tab gets a new card.
export const pendingRows = (run: readonly RunRow[]): ListRow[] =>
  run.map((entry, index) => ({ key: `pending-${entry.id}`, kind: 'pending', entry, index }));

export const completedRows = (jobs: readonly HomeJob[]): ListRow[] =>
  jobs.map((job) => ({ key: `completed-${job.id}`, kind: 'completed', job }));

/** With a heading before the first visit of each day. */
export const skippedRows = (jobs: readonly HomeJob[]): ListRow[] =>
  jobs.flatMap((job, place): ListRow[] => {
    const day = job.scheduled_date;
    const visit: ListRow = { key: `skipped-${job.id}`, kind: 'skipped', job };
    return day && day !== jobs[place - 1]?.scheduled_date ? [{ key: day, kind: 'day', day }, visit] : [visit];
  });

const TABS: ListRow = { key: 'tabs', kind: 'tabs' };
const TOOLS: ListRow = { key: 'tools', kind: 'tools' };
const EMPTY: ListRow = { key: 'empty', kind: 'empty' };

export const LEADING_ROWS = [TABS, TOOLS];

export const withLeadingRows = (rows: readonly ListRow[]): ListRow[] => [
  ...LEADING_ROWS,
  ...(rows.length ? rows : [EMPTY]),
];
