import { readAll, type Field, type Reader } from './reader.ts';

export type Condition = Group | Test;

export interface Group {
  kind: 'and' | 'or';
  not: boolean;
  parts: Condition[];
}

export interface Test {
  kind: 'test';
  field: Field;
  not: boolean;
  operator: string;
  /** "any" or "all" of several values, or the language of a text search. */
  modifier?: string;
  value: string | string[];
}

const WITH_ANY_OR_ALL = ['eq', 'gt', 'gte', 'lt', 'lte', 'like', 'ilike', 'match', 'imatch'];
const TEXT_SEARCH = ['fts', 'plfts', 'phfts', 'wfts'];
const PLAIN = ['neq', 'isdistinct', 'in', 'is', 'cs', 'cd', 'ov', 'sl', 'sr', 'nxl', 'nxr', 'adj'];

const OPERATOR = new RegExp(
  `(?:(?:${WITH_ANY_OR_ALL.join('|')})(?:\\((?:any|all)\\))?` +
    `|(?:${TEXT_SEARCH.join('|')})(?:\\(\\w+\\))?` +
    `|${PLAIN.join('|')})(?=\\.)`,
  'y',
);
const STATES = ['null', 'not_null', 'true', 'false', 'unknown'];
// For values in a list. The quotes around a whole value are removed. Other quotes belong to the value, as clients don't
// escape them.
const QUOTED_VALUE = /"(?:[^"\\]|\\.)*"(?=[,)])/suy;
const PLAIN_VALUE = /[^,)]*/suy;
const ARRAY = /\{[^{}]*\}/suy;

const isTest = new RegExp(`^(?:not\\.)?${OPERATOR.source}`);

/** On a function's GET, `a=1` is an argument and `a=eq.1` a filter of its rows. */
export const looksLikeTest = (value: string) => isTest.test(value);

/** `id=eq.5` */
export function parseTest(field: Field, value: string): Test {
  return readAll('filter', value, (reader) => readTest(reader, field, () => reader.rest()));
}

/** `or=(a.eq.1,and(b.gt.2,not.c.is.null))` */
export function parseGroup(kind: 'and' | 'or', not: boolean, value: string): Group {
  return readAll('logic tree', value, (reader) => readGroup(reader, kind, not));
}

function readGroup(reader: Reader, kind: 'and' | 'or', not: boolean): Group {
  const parts = reader.enclosed(() => reader.list(() => readCondition(reader)));
  return { kind, not, parts };
}

function readCondition(reader: Reader): Condition {
  const opening = reader.match(/(?:not\.)?(?:and|or)(?=\()/y);
  if (opening) return readGroup(reader, opening.endsWith('or') ? 'or' : 'and', opening.startsWith('not.'));
  const field = reader.field();
  reader.expect('.');
  return readTest(reader, field, () => reader.match(ARRAY) ?? valueInList(reader));
}

function readTest(reader: Reader, field: Field, readValue: () => string): Test {
  const not = reader.take('not.');
  const [operator, modifier] = reader.match(OPERATOR)?.replace(')', '').split('(') ?? [];
  if (!operator) return reader.fail('an operator (eq, gt, ...)');
  reader.expect('.');
  const test = { kind: 'test', field, not, operator, modifier } as const;
  if (operator === 'in') return { ...test, value: readValues(reader) };
  const value = readValue();
  if (operator !== 'is') return { ...test, value };
  const state = value.toLowerCase();
  return STATES.includes(state) ? { ...test, value: state } : reader.fail(STATES.join(', '));
}

function readValues(reader: Reader): string[] {
  return reader.enclosed(() => (reader.isNext(')') ? [] : reader.list(() => valueInList(reader))));
}

const valueInList = (reader: Reader) => reader.quoted(QUOTED_VALUE) ?? reader.match(PLAIN_VALUE) ?? '';
