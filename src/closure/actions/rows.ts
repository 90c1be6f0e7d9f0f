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

/** At the end of the list. A reload may have brought the row back before. */
export const appendRow =
  <Item extends ListRow>(row: Item): RowsChange<Item> =>
  (rows) => [...withoutRow(row.id)(rows), row];

/**
 * The row leaves its list at once. When the write fails it comes back, and the notice says why: in the failure's
 * words, or those of `fallback` when it has none. Returns whether it was written.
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
