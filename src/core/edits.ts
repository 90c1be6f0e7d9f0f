import type { SupabaseClient } from '@supabase/supabase-js';
import { canonicalJson } from '../../supabase/functions/_shared/contracts/canonicalJson';
import { t } from '@/i18n/messages';
import { getClient } from './backend/state';
import type { Database, Row, Update } from './database';
import { chooseDialog } from './dialogs';
import { DataError, dataOf } from './net';

// For forms that edit a stored row. Others may change the row while its form is open, so a form saves only what its
// user has changed.

type Table = keyof Database['public']['Tables'];
type Fields = Record<string, unknown>;

/**
 * Columns that only make sense together, such as a shift's start and end. If one of them is JSON, the table needs an
 * `updated_at`: a query can't compare JSON, so it checks the row's version.
 */
export interface ColumnGroup<Name extends Table> {
  columns: (keyof Row<Name> & string)[];
  /** The row's values in these columns, as the user reads them: "$88.00". */
  show: (row: Row<Name>) => string;
}

interface Edit<Name extends Table, Loaded> {
  /** The row from which the form was filled. */
  loaded: Loaded;
  /** Usually from `changesOf`. */
  changes: Update<Name>;
  together?: ColumnGroup<Name>[];
}

interface RowAccess<Name extends Table, Saved> {
  /** Resolves with undefined if no row with the `expected` values can be changed. */
  write: (changes: Update<Name>, expected: Partial<Row<Name>>) => Promise<Saved | undefined>;
  read: () => Promise<Row<Name> | null>;
}

/** The columns whose values differ from those with which the form was filled. */
export const changesOf = <Columns extends object>(columns: Columns, filled: object): Partial<Columns> =>
  Object.fromEntries(
    Object.entries(columns).filter(([column, value]) => !isSame(value, (filled as Fields)[column])),
  ) as Partial<Columns>;

/**
 * Saves the changes to the row that `key` finds. If others have also changed a group of columns in `together`, the user
 * chooses between the two versions. Returns the row after that, or null if the user goes back to the form. Throws
 * PGRST116 if the row is gone, or if the member may not change it.
 */
export async function saveEdit<Name extends Table, Loaded extends Partial<Row<Name>>>(
  table: Name,
  key: Partial<Row<Name>>,
  { ms, ...edit }: Edit<Name, Loaded> & { ms?: number },
): Promise<Row<Name> | Loaded | null> {
  // The types of `BackendClient` don't work for a generic `table`.
  const rows = () => (getClient() as SupabaseClient).from(table);
  let refusal: unknown;
  const saved = await saveEditBy<Name, Loaded, Row<Name>>(edit, {
    write: (changes, expected) =>
      dataOf(
        where(rows().update(changes), { ...key, ...expected })
          .select()
          .single(),
        ms,
      ).catch((failure) => {
        if (!isAnswer(failure) || failure.code !== 'PGRST116') throw failure;
        refusal = failure;
        return undefined;
      }),
    read: () => dataOf(where(rows().select(), key).maybeSingle(), ms),
  });
  if (saved === undefined) throw refusal;
  return saved;
}

/** `saveEdit` for rows that are written in another way. Returns undefined if the row can't be changed. */
export async function saveEditBy<Name extends Table, Loaded extends Partial<Row<Name>>, Saved>(
  { loaded, changes, together = [] }: Edit<Name, Loaded>,
  { write, read }: RowAccess<Name, Saved>,
): Promise<Saved | Loaded | null | undefined> {
  const lost = unanswered.get(loaded);
  // If the last save got no answer, it may have arrived. Then all its columns are sent again, even those that the user
  // has changed back since.
  const left: Fields = { ...only(loaded, Object.keys(lost ?? {})), ...changes };
  let known: Fields = loaded;

  while (Object.keys(left).length) {
    const groups = together.filter(({ columns }) => columns.some((column) => column in left));
    const expected = versionOf(known, groups);
    const saved = await write(left as Update<Name>, expected as Partial<Row<Name>>).catch((failure) => {
      if (!isAnswer(failure)) unanswered.set(loaded, { ...lost, ...left });
      throw failure;
    });
    if (saved !== undefined || !groups.length) return saved;
    const stored: Fields | null = await read();
    // The write found no row to change. If the row is there with the expected values, the member may only read it.
    if (!stored || canonicalJson({ ...stored, ...expected }) === canonicalJson(stored)) return undefined;

    for (const { columns, show } of groups) {
      const mine = only({ ...loaded, ...changes }, columns);
      const ours = [known, mine, { ...loaded, ...lost }];
      if (ours.some((row) => holds(stored, only(row, columns)))) continue;
      const choice = await choose(show({ ...stored, ...mine } as Row<Name>), show(stored as Row<Name>));
      if (choice === 'back') return null;
      if (choice === 'mine') Object.assign(left, mine);
      else for (const column of columns) delete left[column];
    }
    known = stored;
  }
  return known as Loaded;
}

async function choose(mine: string, stored: string): Promise<'mine' | 'stored' | 'back'> {
  const chosen = await chooseDialog({
    title: t('common.changedMeanwhile'),
    items: [{ label: t('common.saveMine', { mine }) }, { label: t('common.keepStored', { stored }) }],
  });
  return (['mine', 'stored'] as const)[chosen ?? -1] ?? 'back';
}

/**
 * Changes that were sent and got no answer, so they may have arrived. The key is the row from which the form was
 * filled.
 */
const unanswered = new WeakMap<object, Fields>();

const isAnswer = (failure: unknown): failure is DataError => failure instanceof DataError && !!failure.code;

/** The values that the row must still have for the save to go through. */
function versionOf({ updated_at, ...known }: Fields, groups: { columns: string[] }[]): Fields {
  const columns = only(
    known,
    groups.flatMap((group) => group.columns),
  );
  if (!updated_at || !groups.length) return columns;
  // A new price of a series changes its visits, but not their `updated_at`. So the numbers are compared too.
  const numbers = Object.entries(columns).filter(([, value]) => typeof value === 'number');
  return { updated_at, ...Object.fromEntries(numbers) };
}

interface Filtered {
  filter(column: string, operator: string, value: unknown): this;
}

/** Limits the query to rows with these values. Undefined values are ignored. */
export const where = <Query extends Filtered>(query: Query, columns: object): Query =>
  Object.entries(columns)
    .filter(([, value]) => value !== undefined)
    .reduce((found, [column, value]) => found.filter(column, value === null ? 'is' : 'eq', value), query);

/** The row's values in these columns, if they were loaded. */
const only = (row: Fields, columns: string[]): Fields =>
  Object.fromEntries(
    columns.filter((column) => row[column] !== undefined).map((column) => [column, row[column]]),
  );

const holds = (row: Fields, columns: Fields): boolean =>
  Object.entries(columns).every(([column, value]) => isSame(row[column], value));

const isSame = (a: unknown, b: unknown): boolean => comparable(a) === comparable(b);

/** The database formats times and orders JSON fields in its own way. Forms show null as an empty text. */
const comparable = (value: unknown): number | string =>
  (/^\d{4}-\d\d-\d\dT/.test(String(value)) && Date.parse(String(value))) ||
  canonicalJson(value === '' ? null : (value ?? null));
