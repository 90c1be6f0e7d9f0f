import { headingOf } from './columns.ts';
import { scheduleIn } from './schedule.ts';

// Lists that don't give each client one row of cells, brought into that shape.

type Row = string[];

const MOST_PANELS = 14;
const GREETING =
  /^[> ]*(?:hi|hello|hey|dear|hola|oye|salut|bonjour)\b(?=[^\d\n]*\n)(?:.*[,:!].*\n|.*\n(?=[> ]*\n))/i;
/** From the thanks on, with the sender's name and number, but no house number. */
const SIGNATURE =
  /\n[> ]*(?:(?:many |kind |best )?(?:thanks|thank you|cheers|regards)|good luck|merci|gracias|saludos)\b[^\d\n]{0,60}(?:\n(?!.*\d \p{L}).{0,60}){0,6}$/iu;

/** The list of a message, and with tabs where only spaces part its columns, as on printed sheets. */
export function withTabs(source: string): string {
  let text = source.replace(/\r\n?/g, '\n').replace(GREETING, '').replace(SIGNATURE, '');
  // In double spacing, blank lines part nothing.
  if (!/\S *\n *\S/.test(text)) text = text.replace(/\n *\n/g, '\n');
  if (text.includes('\t')) return text;
  const lines = text.split('\n');
  const cells = lines.map((line) => [...line.matchAll(/\S+(?: \S+)*/g)]);
  const rows = cells.map((row) => row.map(String));
  const top = rows.findIndex((row, at) => row.length > 1 && headingOf(rows, at, null));
  const starts = cells[top]?.map(({ index }) => index) ?? [];
  const parted = lines.map((line) =>
    line.replace(/ {2,}/g, (gap, at: number) => {
      // A price may begin somewhat before its title.
      const passed = starts.filter((start) => start > at && start <= at + gap.length + 4).length;
      return starts.length ? '\t'.repeat(passed) || ' ' : at ? '\t' : '';
    }),
  );
  return parted.join('\n');
}

/** Puts tables that stand side by side under each other. */
export function stacked(rows: Row[]): Row[] {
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
