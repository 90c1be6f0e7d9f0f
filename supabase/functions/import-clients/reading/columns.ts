import { emptyEntry, type Entry } from '../records.ts';
import { distinct, plain, wordsOf } from '../words.ts';
import { contactsIn } from './contacts.ts';
import { fillSchedule, scheduleIn } from './schedule.ts';

/** The first that fits a title counts: "Email address" is no address, "Street name" no name. */
const TITLES = [
  [
    'ignored',
    /\b(?:id|created|updated|modified|country|pais|lat|lng|latitude|longitude)\b|^(?:no|num|row)$|\d (?:type|label)$/,
  ],
  ['notes', /\b(?:notes?|comments?|instructions|remarks|notas?|comentarios?|observaciones)\b/],
  ['email', /\b(?:e ?mails?|mail|correo)\b/],
  [
    'phone',
    /\b(?:(?:tele|cell)?phones?|ph|tel|mobile|mob|cell|telefonos?|tfno|movil|celular|whatsapp)\b|^(?:contact )?number$|^contact no$/,
  ],
  ['houseNumber', /^(?:house|street) (?:no|number)$/],
  ['town', /\b(?:suburb|city|town|locality|ciudad|localidad|poblacion|municipio|colonia)\b/],
  ['region', /\b(?:state|province|county|post ?code|postal|zip|zipcode|provincia|cp)\b/],
  [
    'street',
    /\b(?:address\d?|addr|street|location|direccion|domicilio|calle|ubicacion)\b|^(?:property|site|where)$/,
  ],
  [
    'schedule',
    /\b(?:frequency|freq|how often|interval|cycle|schedule|frecuencia|periodicidad)\b|^(?:(?:visit|service|mow|mowing|run|preferred) )?(?:day|weekday|dia)(?: of week| de visita| de la semana)?$/,
  ],
  ['firstName', /^(?:(?:client|customer|contact) )?(?:first ?name|given name|forename|first)$/],
  ['lastName', /^(?:(?:client|customer|contact) )?(?:last ?name|surname|family name|last|apellidos?)$/],
  ['company', /^(?:company|business|organi[sz]ation|empresa|negocio)(?: name)?$/],
  [
    'name',
    /^(?:(?:full|display|client|customer|contact)s? ?)*(?:names?|clients?|customers?|contact|owner|who)$|^(?:nombre(?: completo| del? cliente| y apellidos?)?|clientes?|contacto)$/,
  ],
] as const;

type Field = (typeof TITLES)[number][0] | 'other';

export interface Column {
  title: string;
  field: Field;
}

function fieldOf(title: string): Field {
  // Exports run words together: "POAddressLine1".
  const spaced = title.replace(/(?<=\p{Ll})(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}\p{Ll})/gu, ' ');
  const spellings = [plain(title), plain(spaced)];
  if (title && !spellings[0]) return 'ignored'; // "#"
  return TITLES.find(([, pattern]) => spellings.some((words) => pattern.test(words)))?.[0] ?? 'other';
}

const NAMING: Field[] = ['name', 'firstName', 'lastName', 'company'];
/** Each row is held against all of them. The widest exports of contacts have about a hundred. */
const MOST_COLUMNS = 250;

/** The columns, if this row is their heading. Further down in a table, "Olga Street, Cape Town" is a client. */
export function headingOf(cells: string[], isInTable: boolean): Column[] | null {
  if (cells.length > MOST_COLUMNS || cells.some((cell) => /\d{3}|@|^\d+ \p{L}/u.test(cell))) return null;
  const columns = cells.map((title) => ({ title, field: fieldOf(title) }));
  const known = columns.filter(({ field }) => field !== 'other' && field !== 'ignored');
  if (known.some(({ field }) => NAMING.includes(field))) {
    return known.length >= Math.min(2, cells.filter(Boolean).length) ? columns : null;
  }
  const bare = known.filter(({ title }) => wordsOf(title).length === 1);
  return bare.length >= 2 && !isInTable ? columns : null;
}

/** A heading whose column marks were lost: "Name Address Phone". */
export const isRunOnHeading = (cells: string[]): boolean =>
  wordsOf(cells.join(' ')).every((word) => fieldOf(word) !== 'other');

/** Whether the cells stand under their titles. A comma too many, or a column mark lost, shifts them. */
export function fitsColumns(cells: string[], columns: Column[]): boolean {
  if (!columns.some(({ field }) => NAMING.includes(field))) return false;
  if (cells.length >= columns.length) return !cells.slice(columns.length).some(Boolean);
  return cells.every((cell, i) => {
    const { field } = columns[i]!;
    const { phones, emails } = contactsIn(cell);
    if (field === 'phone' || field === 'email') return !cell || phones.length + emails.length > 0;
    const isShifted = phones.length + emails.length > 0 || (field !== 'schedule' && scheduleIn(cell));
    return !isShifted && !(NAMING.includes(field) && /\d/.test(cell));
  });
}

export function entryByColumns(cells: string[], columns: Column[]): Entry {
  const filled = columns
    .slice(0, cells.length)
    .map((column, i): Cell => {
      const field = isHouseNumber(cells, columns, i) ? 'houseNumber' : column.field;
      return { title: column.title, field, text: cells[i]! };
    })
    .filter(({ text }) => text);
  const under = (field: Field) => filled.filter((cell) => cell.field === field).map(({ text }) => text);
  const entry = { ...emptyEntry(), ...namesOf(under) };

  // A second set of address columns is where the bills go.
  const places = filled.filter(({ field }) => ['houseNumber', 'street', 'town', 'region'].includes(field));
  const forBills = places.filter(({ title }) => /^(?:billing|mailing|postal address)|facturaci/i.test(title));
  const onSite = places.filter((cell) => !forBills.includes(cell));
  entry.address = addressOf(onSite.some(({ field }) => field === 'street') ? onSite : places);
  if (!entry.address) entry.notes.push(...under('town'));

  for (const cell of filled) addDetail(entry, cell);
  return entry;
}

type Cell = Column & { text: string };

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

function addressOf(cells: Cell[]): string {
  const under = (field: Field) =>
    distinct(cells.filter((cell) => cell.field === field).map(({ text }) => text));
  if (!under('street').length) return '';
  // One column may hold the whole address, and the next ones its parts again.
  const lines = under('street').filter(
    (text, i, all) => !i || !` ${plain(all[0]!)} `.includes(` ${plain(text)} `),
  );
  const street = [...under('houseNumber'), lines.join(', ')].join(' ');
  const afterStreet = plain(street.split(',').slice(1).join(' '));
  const area = [...under('town'), ...under('region')].filter(
    (text) => !` ${afterStreet} `.includes(` ${plain(text)} `),
  );
  return [street, area.join(' ')].filter(Boolean).join(', ');
}

/** What can't be read as its column says goes into the notes, so that nothing is lost. */
function addDetail(entry: Entry, { field, title, text }: Cell): void {
  const note = title ? `${title}: ${text}` : text;
  if (field === 'notes') entry.notes.push(text);
  else if (field === 'other') entry.notes.push(note);
  else if (field === 'phone' || field === 'email') {
    const { phones, emails, pieces } = contactsIn(text);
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
