import { emptyEntry, type Entry } from '../records.ts';
import { distinct, plain, wordsOf } from '../words.ts';
import { addressesIn, withAddressSets, type SetColumn } from './addressColumns.ts';
import { contactsIn, contactsInColumn } from './contacts.ts';
import { mobilesFirst } from './phoneColumns.ts';
import { fillSchedule, scheduleIn } from './schedule.ts';
import { columnOf, columnsOf, NAMING, withWeakTitles, type Cell, type Column, type Field } from './titles.ts';

/** Each row is held against all of them. The widest exports of accounts have nearly 300. */
const MOST_COLUMNS = 400;
/** Among so many known titles, "Sales 2025" or "30 Days" is a title too. */
const SURE_TITLES = 5;

/** The columns, if this row is their heading. Further down in a table, "Olga Street, Cape Town" is a client. */
export function headingOf(cells: string[], isInTable: boolean): SetColumn[] | null {
  if (cells.length > MOST_COLUMNS || cells.some((cell) => /\d{5}|\d{3}\D{1,2}\d{3}|@/.test(cell)))
    return null;
  const hasFigures = cells.some((cell) => /\d{3}|^\d+ \p{L}/u.test(cell));
  if (hasFigures && (isInTable || cells.length <= SURE_TITLES)) return null;
  const columns = columnsOf(cells);
  const known = columns.filter(({ field }) => field !== 'other' && field !== 'ignored');
  const fewest = hasFigures ? SURE_TITLES : Math.min(2, cells.filter(Boolean).length);
  const bare = known.filter(({ title }) => wordsOf(title).length === 1);
  const isHeading = known.some(({ field }) => NAMING.includes(field))
    ? known.length >= fewest
    : !isInTable && !hasFigures && (bare.length >= 2 || known.length >= SURE_TITLES);
  return isHeading ? withAddressSets(withWeakTitles(columns)) : null;
}

/** A heading whose column marks were lost: "Name Address Phone". */
export const isRunOnHeading = (cells: string[]): boolean =>
  wordsOf(cells.join(' ')).every((word) => columnOf(word).field !== 'other');

/** Whether the cells stand under their titles. A comma too many, or a column mark lost, shifts them. */
export function fitsColumns(cells: string[], columns: Column[]): boolean {
  if (!columns.some(({ field }) => NAMING.includes(field))) return false;
  if (cells.length >= columns.length) return !cells.slice(columns.length).some(Boolean);
  return cells.every((cell, i) => {
    const { field } = columns[i]!;
    const isOfContacts = field === 'phone' || field === 'email';
    const { phones, emails } = (isOfContacts ? contactsInColumn : contactsIn)(cell);
    if (isOfContacts) return !cell || phones.length + emails.length > 0;
    const isShifted = phones.length + emails.length > 0 || (field !== 'schedule' && scheduleIn(cell));
    return !isShifted && !(NAMING.includes(field) && /\d/.test(cell));
  });
}

export function entryByColumns(cells: string[], columns: SetColumn[]): Entry {
  const filled = columns.slice(0, cells.length).flatMap((column, i) => {
    const text = cells[i]!;
    if (!text) return [];
    if (column.field === 'name') return nameAndContacts({ ...column, text });
    if (!isHouseNumber(cells, columns, i)) return { ...column, text };
    return { ...columns[i + 1]!, field: 'houseNumber' as const, text };
  });
  const under = (field: Field) => filled.filter((cell) => cell.field === field).map(({ text }) => text);
  const entry = { ...emptyEntry(), ...namesOf(under) };

  const { address, notes } = addressesIn(filled, [entry.name, ...entry.notes]);
  entry.address = address;
  entry.notes.push(...notes);
  for (const cell of mobilesFirst(filled)) addDetail(entry, cell);
  return entry;
}

/** "Contact" is a person in one list, and a phone or an email address in the next. */
function nameAndContacts<T extends Cell>(cell: T): T[] {
  const { phones, emails, pieces } = contactsIn(cell.text);
  if (!phones.length && !emails.length) return [cell];
  const name = pieces.join(' ').replace(/^[\s,;/-]+|[\s,;/-]+$/g, '');
  return [
    ...(name ? [{ ...cell, text: name }] : []),
    { ...cell, field: 'phone', text: [...phones, ...emails].join(' ') },
  ];
}

/** "No" and "Number" count rows or are phones, unless the street follows without its number. */
const isHouseNumber = (cells: string[], columns: Column[], i: number) =>
  /^(?:no\.?|num|number|#)$/i.test(columns[i]!.title) &&
  /^street(?: name)?$/i.test(columns[i + 1]?.title ?? '') &&
  /^\d{1,5}[a-z]?(?:[/-]\d+[a-z]?)?$/i.test(cells[i]!) &&
  /^\p{L}/u.test(cells[i + 1] ?? '');

function namesOf(under: (field: Field) => string[]): Pick<Entry, 'name' | 'notes'> {
  const [whole = '', ...contacts] = under('name');
  const [first] = under('firstName');
  const last = under('lastName').join(' ');
  // Beside "Apellidos", "Nombre" is the first name.
  const given = first ?? (last && plain(whole).includes(plain(last)) ? '' : whole);
  const person = given ? `${given} ${last}`.trim() : whole || last;
  const names = [first && whole ? whole : '', person, ...under('company'), ...contacts].filter(Boolean);
  const [name = '', ...notes] = distinct(names, (text) => wordsOf(text).toSorted().join(' '));
  return { name, notes };
}

/** What address books write where nothing was entered. */
const UNSET =
  /: (?:0\/0\/00|unspecified|\* myContacts)$|^(?:(?:priority|sensitivity): normal|private: false)$/i;

/** The label that all contacts have, beside those that their owner gave them: "* myContacts ::: Mowing". */
const LABEL_OF_ALL = /\* myContacts ::: | ::: \* myContacts/;

/** What can't be read as its column says goes into the notes, so that nothing is lost. */
function addDetail(entry: Entry, { field, title, text }: Cell): void {
  const note = (title ? `${title}: ${text}` : text).replace(LABEL_OF_ALL, '');
  if (field === 'other' && UNSET.test(note)) return;
  if (field === 'notes') entry.notes.push(text);
  else if (field === 'other') entry.notes.push(note);
  else if (field === 'phone' || field === 'email') {
    const { phones, emails, pieces } = contactsInColumn(text);
    entry.phones.push(...phones);
    entry.emails.push(...emails);
    const schedule = scheduleIn(pieces.join(' '));
    if (schedule) fillSchedule(entry, schedule);
    else if (/[\p{L}\d]{3}/u.test(pieces.join(' '))) entry.notes.push(note);
  } else if (field === 'schedule') {
    // "Frequency (weeks)" holds bare numbers.
    const unit = /^\d+$/.test(text) ? /weeks|days|semanas|dias/.exec(plain(title))?.[0] : '';
    const schedule = scheduleIn(`${text} ${unit ?? ''}`);
    if (schedule) fillSchedule(entry, schedule);
    else entry.notes.push(note);
  }
}
