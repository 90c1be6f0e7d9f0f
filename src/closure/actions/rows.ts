import { humanizeDbError } from '@/core/dbErrors';
import { t, type TextKey } from '@/i18n/messages';
import type { RowsChange, Closure } from './types';

interface ListRow {
  id: string;
}

export const withoutRow =
  (id: string) =>
  <Item extends ListRow>(rows: Item[]): Item[] =>
    rows.filter((row) => row.id !== id);

/** Puts the row at the end of the list, also if a reload has brought it back already. */
export const appendRow =
  <Item extends ListRow>(row: Item): RowsChange<Item> =>
  (rows) => [...withoutRow(row.id)(rows), row];

/**
 * Takes the row out of its list, and runs `write`. If that fails, the row comes back, and the notice shows the
 * failure's message, or else `fallback`. Returns whether it was written.
 */
export async function whileTakenOut<Item extends ListRow>(
  { setNotice }: Pick<Closure, 'setNotice'>,
  changeList: (change: RowsChange<Item>) => void,
  row: Item,
  write: () => Promise<unknown>,
  fallback: TextKey,
): Promise<boolean> {
  changeList(withoutRow(row.id));
  try {
    await write();
    return true;
  } catch (failure) {
    changeList(appendRow(row));
    setNotice(humanizeDbError(failure, t(fallback)));
    return false;
  }
}
