import { daysBetween } from '../businessDay.ts';
import { type DateOrder, parseDateCell } from './statementCsv.ts';
import { isDate, type StatementTable } from './statementTable.ts';

const DATES =
  /\d{4}-\d\d-\d\d|\d{1,2}[-/.]\d{1,2}[-/.]\d{2,4}|\d{1,2} [a-z]{3,9} \d{4}|[a-z]{3,9} \d{1,2}, \d{4}/gi;
/** A column of dates also holds "PENDING", "Total" and the like. */
const MOST = 0.8;

export interface DateClues {
  /** Of the business's country. It decides where the file doesn't. */
  preferredOrder: DateOrder;
  today: string;
}

/** Some banks fill an "Effective Date" only where it differs. */
export function dayColumn({ titles, rows }: StatementTable, columns: number[]): number {
  const days = columns.map((column) => rows.filter((cells) => isDate(cells[column])).length);
  const least = Math.max(...days) * MOST;
  const titled = columns.filter((column) => /date/i.test(titles[column] ?? ''));
  return [...titled, ...columns].find((column) => days[column]! >= least)!;
}

/**
 * Whether "09/10" is in October or in September. The file's own period may tell, the day of the upload, or that
 * one of both readings is of a few days and the other of many months.
 */
export function dateOrderOf(cells: string[], above: string, { preferredOrder, today }: DateClues): DateOrder {
  const readAs = (order: DateOrder) => {
    const read = (cell: string) => parseDateCell(cell, order) ?? '';
    const period = (above.match(DATES) ?? []).map(read).sort();
    const [from, to] = period.length > 1 ? [period[0]!, period.at(-1)!] : ['', today];
    const days = cells.map(read);
    const misfits = [...period, ...days].filter((day) => !day || day < from || day > to);
    const sorted = [...days].sort();
    const last = sorted.at(-1)!;
    return { faults: misfits.length, last, length: daysBetween(sorted[0]!, last) };
  };
  const other = preferredOrder === 'MDY' ? 'DMY' : 'MDY';
  const [usual, turned] = [readAs(preferredOrder), readAs(other)];
  const isLikelier =
    turned.faults === usual.faults
      ? turned.length < usual.length && turned.last > usual.last
      : turned.faults < usual.faults;
  return isLikelier ? other : preferredOrder;
}
