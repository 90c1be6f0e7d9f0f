import { getClient } from '@/core/backend/state';
import type { Insert } from '@/core/database';
import { isMissingRelationError } from '@/core/dbErrors';
import { dataOf } from '@/core/net';
import { isMissingClockColumn, withoutClockColumns } from '../clockColumns';

/** Replaces what the member's day had. A column that is left out keeps its value. */
export async function saveEntry(entry: Insert<'time_entries'>): Promise<void> {
  const upsert = (row: Insert<'time_entries'>) =>
    dataOf(getClient().from('time_entries').upsert(row, { onConflict: 'user_id,scheduled_date' }));
  await upsert(entry).catch((failure) => {
    if (!isMissingClockColumn(failure)) throw failure;
    return upsert(withoutClockColumns(entry));
  });
}

/** First keeps the member's phone from clocking that day on again by itself. */
export async function deleteEntry(id: string, day: Insert<'time_entry_auto_suppress'>): Promise<void> {
  const onConflict = 'business_id,user_id,scheduled_date';
  await dataOf(
    getClient().from('time_entry_auto_suppress').upsert(day, { onConflict, ignoreDuplicates: true }),
  ).catch((failure) => {
    if (!isMissingRelationError(failure)) throw failure;
  });
  await dataOf(getClient().from('time_entries').delete().eq('id', id));
}
