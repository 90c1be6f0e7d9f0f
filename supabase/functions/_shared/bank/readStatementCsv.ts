import type { DateOrder, ParsedStatement } from './statementCsv.ts';
import type { DirectionQuestion } from './types.ts';

/**
 * Reads a bank's whole CSV export. Null when it is no statement that can be read. `direction` is the owner's answer to the
 * question which sign marks money received, asked where the file itself doesn't tell.
 */
export function readStatementCsv(
  _text: string,
  _preferredOrder: DateOrder,
  _direction?: 'positive' | 'negative',
): ParsedStatement | DirectionQuestion | null {
  throw new Error('Not built yet');
}
