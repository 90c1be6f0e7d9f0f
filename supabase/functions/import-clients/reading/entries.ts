import type { VisitPattern } from '../wire.ts';
import { inSpokenOrder } from '../../_shared/names.ts';
import { hasContact, phoneKey, type Entry } from '../records.ts';
import { distinct, plain } from '../words.ts';
import type { SetColumn } from './addressColumns.ts';
import { entryByColumns, fitsColumns, headingOf, isCaption, isRunOnHeading } from './columns.ts';
import { isMobile, mendedPhone } from './contacts.ts';
import { entryByLooks, joinLine } from './freeLine.ts';
import { oneClientARow } from './layouts.ts';
import { rowsOf } from './rows.ts';
import { fillSchedule, scheduleIn } from './schedule.ts';
import type { Meanings } from './titles.ts';

const CAPTION =
  /^(?:page|pagina) \d|\b(?:(?:sub)?totals?|average)(?:$|.* \d)|\b(?:clients|customers|clientes|run sheet|client list)\b/;

/** Contact cards and calendars are text too, but no lists: each line of a photo would become a client. */
const CARD_FILE = /^\uFEFF?BEGIN:V(?:CARD|CALENDAR)\b/im;

/** Where the columns of a table say what they hold, or -1. */
export const headingRow = (rows: string[][]): number =>
  rows.findIndex((cells, at) => cells.filter(Boolean).length > 1 && headingOf(rows, at, null));

export const hasHeading = (text: string): boolean => headingRow(rowsOf(text.slice(0, 20_000))) >= 0;

/** Whether nothing but the words themselves tells what stands where. */
export const isLooseList = (text: string): boolean => !CARD_FILE.test(text) && !hasHeading(text);

/** The clients that a spreadsheet or a pasted list names. `country` is the business's. */
export function entriesIn(text: string, country: string | null, meanings?: Meanings): Entry[] {
  if (CARD_FILE.test(text)) return [];
  let entries: Entry[] = [];
  let columns: SetColumn[] | null = null;
  /** From a line such as "Monday", for the rows under it. */
  let section: VisitPattern | null = null;
  /** The entry that the next line may go on with. */
  let above: Entry | null = null;

  const rows = oneClientARow(rowsOf(text));
  for (const [at, cells] of rows.entries()) {
    const line = cells.filter(Boolean).join(', ');
    const heading: SetColumn[] | null = headingOf(rows, at, columns, meanings);
    const schedule = scheduleIn(line);
    if (heading) {
      if (!columns) entries = isLetterhead(rows.slice(0, at), entries) ? [] : entries.filter(hasContact);
      columns = heading;
    } else if (schedule && !(above && schedule.frequency_days)) section = schedule;
    else if (line && !isRunOnHeading(cells)) {
      const isTabled = columns !== null && fitsColumns(cells, columns);
      const entry = columns && isTabled ? entryByColumns(cells, columns) : entryByLooks(cells);
      if (!isTabled && above && joinLine(above, entry, line)) continue;
      if (isTabled && columns![1] && !hasContact(entry) && isCaption(rows, at)) continue;
      if (section) fillSchedule(entry, section);
      // In a table a row without a name is still a client; in free text a lone number may be anything.
      if (entry.name || entry.address || (isTabled && hasContact(entry))) entries.push(entry);
      above = entries.at(-1) === entry && !isTabled ? entry : null;
      continue;
    }
    above = null;
  }
  return entries
    .filter((entry) => hasContact(entry) || !CAPTION.test(plain(entry.name)))
    .map((entry) => finished(entry, country));
}

/** Above the first heading may stand the business's own name and address, each in a lone cell. */
const isLetterhead = (rows: string[][], entries: Entry[]) =>
  rows.every((cells) => cells.filter(Boolean).length < 2 || !/\d/.test(cells.join(''))) &&
  entries.filter(hasContact).length < 2;

/**
 * ZIP codes of New England and New Jersey begin with a 0. Spreadsheets take them for sums and drop it. "CT" may also be
 * a court, with a unit behind it: "500 OCEAN CT 1204".
 */
const ZIP_WITHOUT_ZERO = /(?<= (?:MA|ME|NH|NJ|RI|VT) |(?:^|,)[^,\d]* CT )(?=\d{4}$)/;

function finished(entry: Entry, country: string | null): Entry {
  const address = country === 'US' ? entry.address.replace(ZIP_WITHOUT_ZERO, '0') : entry.address;
  const phones = distinct(
    entry.phones.map((phone) => mendedPhone(phone, country)),
    phoneKey,
  ).toSorted((a, b) => Number(isMobile(b, country)) - Number(isMobile(a, country)));
  const name = inSpokenOrder(entry.name) || address || entry.emails[0] || phones[0]!;
  return { ...entry, name, address, phones, emails: distinct(entry.emails) };
}
