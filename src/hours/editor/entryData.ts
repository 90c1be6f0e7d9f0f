import { getClient } from '@/core/backend/state';
import type { Insert, Update } from '@/core/database';
import { isMissingRelationError } from '@/core/dbErrors';
import { saveEdit, type ColumnGroup } from '@/core/edits';
import { dataOf } from '@/core/net';
import type { ClockEntry } from '../../../supabase/functions/_shared/hours/types';
import { isMissingClockColumn, withoutClockColumns } from '@/core/offline/clockColumns';

type EntryDay = Pick<Insert<'time_entries'>, 'business_id' | 'user_id' | 'scheduled_date'>;

interface EntryEdit {
  /** Null for a day that had no entry. */
  loaded: Partial<ClockEntry> | null;
  changes: Update<'time_entries'>;
  together: ColumnGroup<'time_entries'>;
}

/** Returns false if the user is asked which times to keep, and goes back to the form. */
export async function saveEntry(day: EntryDay, { loaded, changes, together }: EntryEdit): Promise<boolean> {
  async function save(columns: Update<'time_entries'>): Promise<boolean> {
    if (!loaded) {
      const options = { onConflict: 'user_id,scheduled_date', ignoreDuplicates: true };
      const entry = getClient()
        .from('time_entries')
        .upsert({ ...day, ...columns }, options);
      if ((await dataOf(entry.select('id'))).length) return true;
    }
    // If the day had no entry when the form opened, it has one by now. The nulls let `saveEdit` notice that, and ask
    // the user which times to keep.
    const edit = { loaded: loaded ?? { clock_in: null, clock_out: null }, changes: columns };
    return (await saveEdit('time_entries', day, { ...edit, together: [together] })) !== null;
  }
  return save(changes).catch((failure) => {
    if (!isMissingClockColumn(failure)) throw failure;
    return save(withoutClockColumns(changes));
  });
}

/** Keeps the automatic clock from adding the entry again, and then deletes the entry. */
export async function deleteEntry(id: string, day: Insert<'time_entry_auto_suppress'>): Promise<void> {
  const onConflict = 'business_id,user_id,scheduled_date';
  await dataOf(
    getClient().from('time_entry_auto_suppress').upsert(day, { onConflict, ignoreDuplicates: true }),
  ).catch((failure) => {
    if (!isMissingRelationError(failure)) throw failure;
  });
  await dataOf(getClient().from('time_entries').delete().eq('id', id));
}
