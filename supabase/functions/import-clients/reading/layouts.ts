import { isStreetKind } from '../addresses.ts';
import { hasContact, type Entry } from '../records.ts';
import { wordsOf } from '../words.ts';
import { headingOf } from './columns.ts';
import { entryByLooks, LETTERED_AREA, LONE_UNIT } from './freeLine.ts';
import { scheduleIn } from './schedule.ts';

// Lists that don't give each client one row, brought into that shape.

type Row = string[];

const CAPITALISED = /^\p{Lu}\p{L}*(?:[ '’-]\p{Lu}\p{L}*)*$/u;
const MOST_CARD_LINES = 12;
const MOST_PANELS = 14;

export function oneClientARow(source: Row[]): Row[] {
  const rows = stacked(source);
  // From a heading on, the columns say what is what.
  const heading = rows.findIndex((_cells, at) => headingOf(rows, at, null));
  const loose = heading < 0 ? rows : rows.slice(0, heading);
  return [...withCardsJoined(loose).flatMap(clientsOfLine), ...rows.slice(loose.length)];
}

/** Puts tables that stand side by side under each other. */
function stacked(rows: Row[]): Row[] {
  const top = rows.findIndex((cells) => cells.filter(Boolean).length > 1);
  const starts = top < 0 ? [] : panelStarts(rows[top]!);
  if (starts.length < 2 || starts.length > MOST_PANELS) return rows;
  const panels = starts.flatMap((start, i) =>
    rows.slice(top).map((cells) => cells.slice(start, starts[i + 1])),
  );
  return [...rows.slice(0, top), ...panels];
}

/** A column for each day of the week, or one heading several times over. */
function panelStarts(cells: Row): number[] {
  const titles = cells.filter(Boolean);
  const placesOf = (fits: (cell: string) => boolean) => cells.flatMap((cell, i) => (fits(cell) ? [i] : []));
  const isDay = (title: string) => typeof scheduleIn(title)?.weekday === 'number';
  if (cells[0] && titles.length > 2 && titles.every(isDay)) return placesOf(Boolean);
  const width = titles.indexOf(titles[0]!, 1);
  const repeats = width > 1 && titles.every((title, i) => title === titles[i % width]);
  return repeats && headingOf([cells], 0, null) ? placesOf((cell) => cell === titles[0]) : [];
}

/** Where blank lines part the clients, each one's lines become a row. One such paragraph may be chance. */
function withCardsJoined(rows: Row[]): Row[] {
  const paragraphs: Row[][] = [[]];
  for (const cells of rows) {
    if (cells.some(Boolean)) paragraphs.at(-1)!.push(cells);
    else if (paragraphs.at(-1)!.length) paragraphs.push([]);
  }
  const cards = new Set(paragraphs.filter((lines) => isCard(withoutUnit(lines))));
  if (cards.size < 2) return rows;
  return paragraphs.flatMap((lines) => [...(cards.has(lines) ? [lines.flat()] : lines), []]);
}

/** "Unit 2" may stand on a line of its own beside the street. Several are as many clients. */
function withoutUnit(lines: Row[]): Row[] {
  const isStreet = (line?: Row) => !!line && !!entryByLooks(line).address;
  const unit = lines.findIndex(
    (cells, i) => LONE_UNIT.test(cells.join(' ')) && (isStreet(lines[i - 1]) || isStreet(lines[i + 1])),
  );
  return lines.filter((_cells, i) => i !== unit);
}

/** One address on a line of its own, and no line that may be a second client or the day of those below. */
function isCard(lines: Row[]): boolean {
  if (lines.length < 2 || lines.length > MOST_CARD_LINES || scheduleIn(lines[0]!.join(' '))) return false;
  const entries = lines.map(entryByLooks);
  const street = entries.findIndex(({ address }) => address);
  const postcode = lines.findIndex((cells) => LETTERED_AREA.test(cells.join(' ')));
  // "Rose Cottage, Mill Lane" has no number to know it by.
  const isPlaced = street < 0 ? postcode > 1 : street < 2;
  if (!isPlaced || entries.findLastIndex(({ address }) => address) !== street) return false;
  // The line after the street is its town. In Britain and Canada, all down to the postcode belong to the address.
  const end = Math.max(street + 1, postcode);
  const isClient = (entry: Entry, i: number) =>
    i > 0 && CAPITALISED.test(entry.name) && (hasContact(entry) || i > end);
  return !entries.some(isClient);
}

/** "Ann Lee <ann@example.com>, Bob Ray <bob@example.com>", or nothing but full names. */
function clientsOfLine(cells: Row): Row[] {
  const parts = cells.flatMap((cell) => cell.split(/; ?/)).filter(Boolean);
  const isWhole = (part: string) => {
    const { name, phones, emails } = entryByLooks([part]);
    return isFullName(name) && phones.length + emails.length > 0;
  };
  // "Ann Lee, Rose Cottage, Mill Lane, Little Snoring" is one client.
  const isBareName = (part: string) => isFullName(part) && !isStreetKind(wordsOf(part).at(-1)!);
  const isList = (parts.length > 1 && parts.every(isWhole)) || (parts.length > 3 && parts.every(isBareName));
  return isList ? parts.map((part) => [part]) : [cells];
}

const isFullName = (text: string) => CAPITALISED.test(text) && text.includes(' ') && !scheduleIn(text);
