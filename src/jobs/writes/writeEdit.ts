import type { Row } from '@/core/database';
import { saveEditBy, type ColumnGroup } from '@/core/edits';
import { amountText } from '@/core/money';
import { getCachedJobs } from '@/core/offline/caches';
import { hasPatchValues } from '@/core/offline/compare';
import { jobToLineItems } from '../../../supabase/functions/_shared/invoices/lineItems';
import type { JobUpdate } from '../job';
import type { JobChange, WriteOutcome } from './types';
import { fetchJobRows } from './writeData';
import { writeJob, type WriteOptions } from './writeJob';

/** If two members have changed these columns, the user chooses: each may have added something. */
const NOTES: ColumnGroup<'jobs'> = { columns: ['notes'], show: ({ notes }) => notes || '—' };
const WORK: ColumnGroup<'jobs'> = {
  columns: ['price', 'extra_items', 'unit_line_items', 'recurring_items'],
  show: (job) =>
    jobToLineItems(job)
      .map(({ description, amount }) => `${description} ${amountText(amount)}`)
      .join(', '),
};

type Shown = Partial<Row<'jobs'>>;

/**
 * `writeJob` for what a member has typed. If others have changed the same note or price, the member chooses. Also
 * returns the part of the patch that was written. "left": the member went back to the form.
 */
export async function writeEdit(
  shown: { [Column in keyof Shown]?: unknown },
  { patch, ...change }: JobChange,
  options?: WriteOptions,
): Promise<{ written: WriteOutcome | 'left'; patch: JobUpdate }> {
  let sent: JobUpdate = {};
  const edit = {
    loaded: await withOwnVersion(change.id, shown as Shown),
    changes: patch,
    together: [NOTES, WORK],
  };
  const saved = await saveEditBy<'jobs', Shown, WriteOutcome>(edit, {
    async write(columns, seen) {
      sent = { ...columns };
      const known = seen.updated_at ?? change.known;
      const written = await writeJob({ ...change, patch: sent, known, seen }, options);
      return written === 'refused' ? undefined : written;
    },
    read: async () => {
      const [row] = await fetchJobRows([change.id]);
      // Without a signal the phone's copy may know what others did.
      return row ?? ((await findCached(change.id)) as Row<'jobs'> | undefined) ?? null;
    },
  });
  if (typeof saved === 'string') return { written: saved, patch: sent };
  if (saved) return { written: 'sent', patch: {} };
  return { written: saved === null ? 'left' : 'refused', patch: {} };
}

/**
 * Returns the shown notes and prices with the job's version. If the phone's copy has the same notes and prices, the
 * copy's version is used, which may be newer: the member's own "Start", for example, gives the job a new version.
 */
async function withOwnVersion(id: string, job: Shown): Promise<Shown> {
  const columns = [...NOTES.columns, ...WORK.columns].filter((column) => job[column] !== undefined);
  const shown: Shown = Object.fromEntries(columns.map((column) => [column, job[column]]));
  if (!job.updated_at) return shown;
  const copy = await findCached(id);
  return { ...shown, updated_at: copy && hasPatchValues(copy, shown) ? copy.updated_at : job.updated_at };
}

const findCached = async (id: string) => (await getCachedJobs()).find((job) => job.id === id);
