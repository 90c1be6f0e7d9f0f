import { isStreetKind } from '../addresses.ts';
import { emptyEntry, hasContact, type Entry } from '../records.ts';
import { wordsOf } from '../words.ts';
import { contactsIn } from './contacts.ts';
import { fillSchedule, scheduleIn } from './schedule.ts';

/** What notes apps put before a line: a number, a box to tick, a dot, an emoji. */
const BULLET = /^(?:[-*•·◦‣⁃\s\p{So}\p{Sk}\p{Variation_Selector}]|\[[ x]?\]|\d{1,4}[.)](?!\d))+/iu;
const SEPARATOR = /[|;]|(?<=\s)[-–—](?=\s)|(?=[$£]\d)/;
const LABELS =
  'name|address|phone|ph|tel|mobile|mob|cell|e-?mail|notes?|nombre|direcci[oó]n|tel[eé]fono|correo';
const LABEL = new RegExp(
  `\\b(?:${LABELS})\\s?:|(?:^|\\s)(?:ph|tel|mob|phone|mobile|cell|email)\\.?\\s*$`,
  'i',
);
const UNIT = String.raw`(?:unit|apt|apartment|flat|suite|ste|lot|u)\.? ?\d+[a-z]?`;
const HOUSE_NUMBER = new RegExp(
  String.raw`(?<=^|\s)(?:${UNIT}[ /])?\d{1,6}[a-z]?(?:[/-]\d+[a-z]?)* (?=\p{L}|\d+[a-z]{2} )`,
  'iu',
);
export const LONE_UNIT = new RegExp(`^${UNIT}$`, 'i');
const SPANISH_STREET = /(?<=^|\s)(?:calle|avenida|avda|paseo|camino|carrera|c\/)[. ].*\d/i;
/** "Enmore NSW 2042", "SW1A 1AA" or "90210", but not "Gate code 4417" or "big dog". */
const AREA = /^(?:(?:\p{Lu}[\p{L}\d.'-]*|\d{4,5}(?:-\d{4})?|\d[A-Z]{2}|upon|on|de)(?: |$)){1,5}$/u;
/**
 * "bs7 8qd", "Bristol bs78qd" or "Guelph ON N1H 3A1": few type a postcode with letters in capitals. It is never
 * "w1 3pm" or "wk1 2hr".
 */
export const LETTERED_AREA =
  /^(?:[\p{L}.'-]+ ){0,3}(?:(?!wk)[a-z]{1,2}\d[a-z\d]? ?\d[abd-hjlnp-uw-z]{2}|[a-z]\d[a-z] ?\d[a-z]\d)$/iu;
const COUNTRY = /^(?:australia|new zealand|canada|england|scotland|wales|northern ireland|united .*)$/i;
/** "Rose Cottage", which stands before its street. */
const HOUSE =
  /^\p{L}.* (?:barn|bungalow|cottages?|court|farm|farmhouse|grange|hall|house|lodge|manor|mill|villa)$/iu;

/** Reads a row without titles by what its pieces look like, in whatever order they come. */
export function entryByLooks(cells: string[]): Entry {
  const entry = emptyEntry();
  let last: 'name' | 'house' | 'address' | null = null;
  for (const piece of piecesOf(cells, entry)) {
    const schedule = piece && scheduleIn(piece);
    const isLeading = !entry.name && !entry.address;
    if (!piece) last = null;
    else if (schedule) {
      fillSchedule(entry, schedule);
      last = null;
    } else if (last === 'address' && continuesAddress(piece, entry)) entry.address += `, ${piece}`;
    else if (!entry.address && isAddress(piece, isLeading)) {
      // Where a street has numbers, the map knows its houses by these alone.
      const house = last === 'house' && !/\d/.test(piece) ? `${entry.notes.pop()}, ` : '';
      entry.address = house + withoutSchedule(piece, entry);
      last = 'address';
    } else if (!entry.name && isName(piece)) {
      entry.name = piece;
      last = 'name';
    } else if (last === 'name' && [entry.name, piece].every((text) => /^\p{Lu}\S+$/u.test(text))) {
      entry.name += ` ${piece}`;
    } else if (!isLeading || !/^\d+$/.test(piece)) {
      entry.notes.push(piece);
      last = last === 'name' && AREA.test(piece) && HOUSE.test(piece) ? 'house' : null;
    }
  }
  if (!entry.name && (entry.phones.length || entry.emails.length)) entry.name = nameAmong(entry.notes);
  return entry;
}

/** Takes the first words out of the notes. A sentence for a name is better than a client lost. */
function nameAmong(notes: string[]): string {
  const place = notes.findIndex((note) => /^[^$£]*\p{L}{3}/u.test(note) && wordsOf(note).length > 1);
  return place < 0 ? '' : notes.splice(place, 1)[0]!;
}

/** Moves phones and e-mail addresses to the entry; an empty piece stands where each was. */
function piecesOf(cells: string[], entry: Entry): string[] {
  const texts = cells.filter(Boolean).flatMap((cell) => cell.replace(BULLET, '').split(SEPARATOR));
  return texts.flatMap((text) => {
    const { phones, emails, pieces } = contactsIn(text);
    entry.phones.push(...phones);
    entry.emails.push(...emails);
    return pieces
      .flatMap((piece, i) => [...(i ? [''] : []), ...piece.split(LABEL).flatMap(splitBeforeAddress)])
      .map((piece) => piece.replace(/^[\s,:/<>()–—-]+|[\s,:/<>(–—-]+$/g, ''));
  });
}

function splitBeforeAddress(piece: string): string[] {
  const start = (SPANISH_STREET.exec(piece) ?? HOUSE_NUMBER.exec(piece))?.index;
  if (!start || !piece.slice(0, start).trim() || !isAddress(piece.slice(start), true)) return [piece];
  return [piece.slice(0, start), piece.slice(start)];
}

/** Without a house number a leading "Olga Lane" is a name. */
function isAddress(piece: string, isLeading: boolean): boolean {
  if (SPANISH_STREET.exec(piece)?.index === 0 || LONE_UNIT.test(piece) || /^p\.?o\.? box \d/i.test(piece))
    return true;
  const number = HOUSE_NUMBER.exec(piece);
  const words = wordsOf(piece);
  if (number?.index !== 0)
    return !isLeading && words.length > 1 && AREA.test(piece) && isStreetKind(words.at(-1)!);
  return words.slice(2).some(isStreetKind) || /^\p{Lu}\p{Ll}{2}/u.test(piece.slice(number[0].length));
}

function continuesAddress(piece: string, { address, name }: Entry): boolean {
  if (LONE_UNIT.test(address) || LONE_UNIT.test(piece) || LETTERED_AREA.test(piece)) return true;
  // After town and postcode comes nothing but the state or the country.
  const area = address.split(', ').at(-1)!;
  const endsInPostcode = /, \D+ \d{4,5}(?:-\d{4})?$/.test(address) && !LONE_UNIT.test(area);
  if (name && (endsInPostcode || LETTERED_AREA.test(area)))
    return /^\p{Lu}{2,3}$/u.test(piece) || COUNTRY.test(piece);
  // Who types no capitals types none for the town.
  if (!/\p{Lu}/u.test(address) && /^\p{L}+$/u.test(piece)) return true;
  // Where the address comes first, two words after it are rather the name than the town.
  return AREA.test(piece) && (Boolean(name) || !/^\S+ \p{Lu}\p{Ll}\S*$/u.test(piece));
}

/** "3 Oak Rd Monday weekly" */
function withoutSchedule(piece: string, entry: Entry): string {
  const words = piece.split(' ');
  for (let end = Math.max(3, words.length - 6); end < words.length; end++) {
    const schedule = scheduleIn(words.slice(end).join(' '));
    if (!schedule) continue;
    fillSchedule(entry, schedule);
    return words.slice(0, end).join(' ');
  }
  return piece;
}

const isName = (piece: string) =>
  /^(?:\d+-)?[\p{L}"']/u.test(piece) && /\p{L}{2}/u.test(piece) && wordsOf(piece).length <= 8;

/**
 * Lists also give a client several lines. Adds a line to the entry above it, if it belongs there: one without
 * a name that brings what the entry lacks, or the town after a street.
 */
export function joinLine(above: Entry, line: Entry, text: string): boolean {
  const words = text.replaceAll(',', '');
  const isArea = LETTERED_AREA.test(words) || (AREA.test(words) && /\d/.test(words));
  if (above.address && !above.phones.length && isArea && !hasContact(line)) {
    above.address += `, ${text}`;
    return true;
  }
  const isRemark = /^notes?:|^notas?:/i.test(text);
  const isAnother = line.address && (above.address || (line.phones.length && above.phones.length));
  if ((line.name && !isRemark) || isAnother) return false;
  above.address ||= line.address;
  above.phones.push(...line.phones);
  above.emails.push(...line.emails);
  above.notes.push(...[line.name, ...line.notes].filter(Boolean));
  fillSchedule(above, line);
  return true;
}
