import { isStreetKind, partsOf } from '../addresses.ts';
import { distinct, plain, wordsOf } from '../words.ts';
import type { Cell, Column, Field } from './titles.ts';

// A row may hold several addresses, each in a set of columns: home and business, postal and street.

const LINES: Field[] = ['street', 'box'];
const PARTS: Field[] = [
  ...LINES,
  'houseNumber',
  'unit',
  'town',
  'county',
  'state',
  'postcode',
  'addressKind',
];

/** The words of a title that name a part of an address. The others say which address it is. */
const PART_WORDS =
  /\b(?:(?:p ?o|post office) box|postal ?code|codigo postal|(?:zip|or) postal|postal(?= zip|$)|line \w+|address(?:es)?|addr?|street|formatted|full|extended|house|name|type|label|client|customer|no|num|number|unit|apt|apartment|flat|suite|suburb|city|town|locality|county|state|st|province|region|post|p?code|postcode|zip|zipcode|to|or|ing|direccion|domicilio|calle|ciudad|localidad|poblacion|municipio|colonia|provincia|estado|cp|de)\b/g;
const AT_THE_DOOR = /\b(?:service|site|job|property|physical|sa|s|ship|shipping|deliver|delivery|servicio)\b/;
const FOR_LETTERS = /\b(?:bill|billing|b|mail|mailing|postal|po|invoice|correspondence|facturacion)\b/;
const ELSEWHERE = /\b(?:business|work|office|company|other|location|previous|old)\b/;
const POST_BOX = /\b(?:g?p ?o box|post office box|(?:locked|private) bag|apartado)\b|^box \d/;
const YES_OR_NO = /^(?:yes|no|y|n|true|false)$/i;

export interface AddressSetColumn extends Column {
  /** The addresses that the column may belong to. A bare "City" after two streets may belong to either. */
  sets: string[];
}

export function withAddressSets(columns: Column[]): AddressSetColumn[] {
  const names = setNames(columns);
  const isLine = (i: number) => LINES.includes(columns[i]!.field);
  const withStreet = new Set(names.filter((_name, i) => isLine(i)));
  let streetsBefore = [...withStreet].slice(0, 1);
  return columns.map((column, i) => {
    const name = names[i]!;
    if (!PARTS.includes(column.field)) return { ...column, sets: [] };
    if (isLine(i)) streetsBefore = i && isLine(i - 1) ? [...streetsBefore, name] : [name];
    if (withStreet.has(name)) return { ...column, sets: [name] };
    // "Sales Region" is no part of an address.
    const isForeign = column.field === 'state' && /\p{L}/u.test(name) && rankOf(name) === USUAL;
    if (isForeign) return { ...column, field: 'other', sets: [] };
    const leadsStreet = column.field === 'houseNumber' || column.field === 'unit';
    const next = leadsStreet ? [i + 1, i + 2].find((at) => columns[at] && isLine(at)) : undefined;
    return { ...column, sets: next ? [names[next]!] : streetsBefore };
  });
}

function setNames(columns: Column[]): string[] {
  const bare = (words: string) =>
    plain(words.replace(/\b(bill|mail|ship)p?ing\b/, '$1').replace(PART_WORDS, ' '));
  const towns = columns.filter(({ field }) => field === 'town').map(({ words }) => bare(words));
  const times = new Map<string, number>();
  return columns.map(({ words }, i) => {
    // "Address 2" is a second line, unless there is a "City 2". "Address 2 - Street" is a second address.
    const isLineNumber = /(?<!line) \d+$/.test(words) && !towns.includes(bare(words));
    const name = bare(isLineNumber ? words.replace(/ \d+$/, '') : words);
    // Repeated titles belong to another address, unless they stand side by side.
    if (words !== columns[i - 1]?.words) times.set(words, (times.get(words) ?? 0) + 1);
    return times.get(words)! > 1 ? `${name} ${times.get(words)}`.trim() : name;
  });
}

const USUAL = 2;

/** The lower the rank, the likelier the work is done at this address. */
function rankOf(set: string): number {
  if (AT_THE_DOOR.test(set)) return 0;
  if (/\bhome\b/.test(set)) return 1;
  if (FOR_LETTERS.test(set)) return 3;
  return ELSEWHERE.test(set) ? 4 : USUAL;
}

type SetCell = Cell & AddressSetColumn;

/** The address that the crew drives to, and notes for the others. `names` are the client's. */
export function addressesIn(cells: SetCell[], names: string[]): { address: string; notes: string[] } {
  const parts = cells
    .filter(({ field, text }) => PARTS.includes(field) && !YES_OR_NO.test(text))
    .map(asMeant);
  // "Address 2 - Type" says which address it is, such as "Home".
  const kindOf = (set: string) => parts.find((cell) => cell.field === 'addressKind' && cell.sets[0] === set);
  const rank = (set: string) => rankOf(`${set} ${plain(kindOf(set)?.text ?? '')}`);
  const sets = distinct(parts.map((cell) => cell.sets[0]!)).toSorted((a, b) => rank(a) - rank(b));
  const setOf = (cell: SetCell) => sets.find((set) => cell.sets.includes(set));
  const found = sets.flatMap((set) =>
    severalIn(parts.filter((cell) => setOf(cell) === set)).map((own) => ({
      label: labelOf(own),
      text: addressOf(own, names),
    })),
  );
  const [first, ...others] = distinct(
    found.filter(({ text }) => text).toSorted((a, b) => doubtOf(a.text) - doubtOf(b.text)),
    ({ text }) => plain(text),
  );
  // The addresses leave out "c/o Karen Hart", who may be the one that gets the bills.
  const careOf = distinct(
    parts.flatMap(({ text }) => text.split(', ').filter(isCareOf)),
    plain,
  )
    .filter((line) => withoutAddressee(line.replace(CARE_OF, ''), names))
    .filter((line) => !found.some(({ text }) => holds(text, line)));
  if (!first) return { address: '', notes: careOf };
  const notes = others.filter(({ text }) => !holds(first.text, text));
  return { address: first.text, notes: [...notes.map(({ label, text }) => `${label}: ${text}`), ...careOf] };
}

const CARE_OF = /^(?:attn|attention|c\/o)\b[\s.:-]*/i;
const isCareOf = (line: string) => CARE_OF.test(line);

/** A column called "Postal" holds postcodes in one list, and postal addresses in the next. */
const asMeant = (cell: SetCell): SetCell =>
  cell.words === 'postal' && /\p{L}{3}/u.test(cell.text)
    ? { ...cell, field: 'street', sets: ['postal'] }
    : cell;

/** The title of the street column, without a "line 1": "Bill to", "Address 2". */
const labelOf = (cells: Cell[]) =>
  (cells.find(({ field }) => LINES.includes(field)) ?? cells[0])?.title.replace(
    / - .*|[ _-]*(?:line[ _]?(?:1|one)|1)$/i,
    '',
  );

export const isStreet = (text: string): boolean =>
  /^\S*\d\S* \p{Lu}/u.test(text) || wordsOf(text).some(isStreetKind);

/** Post boxes come last, whatever their column is called: nobody mows there. */
const doubtOf = (text: string) => (POST_BOX.test(plain(text)) ? 2 : text.split(', ').some(isStreet) ? 0 : 1);

/**
 * A set of columns holds several addresses if ":::" separates them in its cells, or if two lines are whole addresses.
 */
function severalIn(cells: Cell[]): Cell[][] {
  const wholes = cells.filter(({ field, text }) => field === 'street' && /^\d[^,]* \p{L}[^,]*, /u.test(text));
  const second = wholes.find(({ text }) => !holds(wholes[0]!.text, text) && !holds(text, wholes[0]!.text));
  const values = cells
    .filter((cell) => cell !== second)
    .map((cell) => ({ cell, all: cell.text.split(':::') }));
  const length = Math.max(...values.map(({ all }) => all.length));
  const each = Array.from({ length }, (_, i) =>
    values.map(({ cell, all }) => ({ ...cell, text: all[i]?.trim() ?? '' })).filter(({ text }) => text),
  );
  return second ? [...each, [second]] : each;
}

const holds = (text: string, part: string) => ` ${plain(text)} `.includes(` ${plain(part)} `);
const textsUnder = (field: Field, cells: Cell[]) =>
  distinct(
    cells.filter((cell) => cell.field === field).map(({ text }) => text),
    plain,
  );

function addressOf(cells: Cell[], names: string[]): string {
  const under = (field: Field) => textsUnder(field, cells);
  const called = (word: string) => (text: string) => (/^\d+\w?$/.test(text) ? `${word} ${text}` : text);
  const all = under('street').length ? under('street') : under('box').map(called('PO Box'));
  // One column may hold the whole address, and others repeat its parts. These are dropped. But beside "3 Enmore Rd",
  // the town "Enmore" is kept.
  const isRepeat = (line: string) =>
    all.some((other) => other !== line && holds(other, line) && (other.includes(',') || isStreet(line)));
  const written = joined(all.filter((line) => !isRepeat(line)));
  // A farm may be both the client's name and its address.
  const lines = withoutAddressee(written, names) || (under('town').length ? written : '');
  // If the street begins with a house number, a number in the column before it may be the row's number.
  const houses = under('houseNumber').filter((house) => !/^\d/.test(house) || !/^\d/.test(lines));
  const street = joined([...houses, lines].filter(Boolean));
  if (!street && !under('town').length && !under('postcode').length) return '';

  const afterStreet = [...street.split(',').slice(1), ...partsOf(street).area].join(' ');
  // Where there are states, an address names no county.
  const region = under('state').length ? under('state') : under('county');
  const area = distinct([...under('town'), ...region, ...under('postcode')]).filter(
    (text) => !holds(afterStreet, text),
  );
  return [...under('unit').map(called('Unit')), street, area.join(' ')].filter(Boolean).join(', ');
}

/** A house number, or the "Rd" of a street, may have a column to itself. */
const joined = (lines: string[]) =>
  lines
    .map((line, i) => {
      const goesOn = /^\d+[a-z]?$/i.test(lines[i - 1] ?? '') && !/^\d/.test(line);
      return !i ? line : goesOn || isStreetKind(plain(line)) ? ` ${line}` : `, ${line}`;
    })
    .join('');

const TITLES = wordsOf('mr mrs ms miss dr and');

/**
 * Removes the client's name from the start of an address. Accounting programs save addresses as printed on envelopes,
 * with the name in the first line.
 */
function withoutAddressee(address: string, names: string[]): string {
  // Some programs add the job to the client's name: "Hart Inc:Back lawn".
  const known = names.flatMap((name) => name.split(':')).map(wordsOf);
  const ofNames = new Set([...TITLES, ...known.flat()]);
  const isAddressee = (line: string) => {
    const words = wordsOf(line);
    // The line "Hill Top" may be the address of the "Hill Top Nursing Home".
    const isName =
      TITLES.includes(words[0]!) || known.some((name) => name.every((word) => words.includes(word)));
    return isName && !/^\d/.test(line) && words.every((word) => ofNames.has(word));
  };
  const lines = address.split(', ');
  const start = lines.findIndex((line) => !isAddressee(line) && !isCareOf(line));
  return start < 0 ? '' : lines.slice(start).join(', ');
}
