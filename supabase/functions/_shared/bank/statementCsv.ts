// Reads credits from a bank's CSV export without being told its layout.

export type DateOrder = 'DMY' | 'MDY' | 'YMD';

export interface ColumnMap {
  delimiter: ',' | ';' | '\t';
  /** -1 without a header. */
  headerRow: number;
  dateCol: number;
  dateOrder: DateOrder;
  /** Joined, they are the description. */
  descCols: number[];
  /** Money out and money in, where each has its own column. */
  debitCol?: number;
  creditCol?: number;
  /** Else one column for both. */
  amountCol?: number;
  creditsArePositive: boolean;
  /** With `amountCol`: says "DR" or "CR". */
  markerCol?: number;
}

export interface StatementLine {
  date: string;
  /** In units of the currency, above 0. */
  amount: number;
  description: string;
}

export interface ParsedStatement {
  credits: StatementLine[];
  debits: number;
  invalid: number;
}

export function splitCsvLine(_line: string, _delimiter: string): string[] {
  throw new Error('Not built yet');
}
export function parseMoney(_text: string | null | undefined): number {
  throw new Error('Not built yet');
}
export function parseDateCell(_text: string, _order: string): string | null {
  throw new Error('Not built yet');
}
export function inferColumnMap(_lines: string[], _preferredOrder: DateOrder): ColumnMap | null {
  throw new Error('Not built yet');
}
export function applyColumnMap(_lines: string[], _map: ColumnMap): ParsedStatement {
  throw new Error('Not built yet');
}
