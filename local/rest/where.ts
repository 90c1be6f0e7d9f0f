import type { Condition, Test } from './conditions.ts';
import { bind, valueOf, type Source, type Statement } from './statement.ts';

const OPERATORS: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  isdistinct: 'is distinct from',
  cs: '@>',
  cd: '<@',
  ov: '&&',
  sl: '<<',
  sr: '>>',
  nxr: '&<',
  nxl: '&>',
  adj: '-|-',
};

const TEXT_SEARCHES: Record<string, string> = {
  fts: 'to_tsquery',
  plfts: 'plainto_tsquery',
  phfts: 'phraseto_tsquery',
  wfts: 'websearch_to_tsquery',
};

const STATES: Record<string, string> = {
  null: 'null',
  not_null: 'not null',
  true: 'true',
  false: 'false',
  unknown: 'unknown',
};

export const whereSql = (statement: Statement, source: Source, conditions: Condition[]) =>
  conditions.map((condition) => conditionSql(statement, source, condition)).join(' and ');

function conditionSql(statement: Statement, source: Source, condition: Condition): string {
  const sql =
    condition.kind === 'test'
      ? testSql(statement, source, condition)
      : condition.parts.map((part) => conditionSql(statement, source, part)).join(` ${condition.kind} `);
  return `${condition.not ? 'not ' : ''}(${sql})`;
}

function testSql(statement: Statement, source: Source, { field, operator, modifier, value }: Test): string {
  const left = valueOf(statement, source, field);
  if (operator === 'is') return `${left} is ${STATES[value as string]}`;
  if (operator === 'in') return `${left} = any(${bind(statement, value)})`;

  const search = TEXT_SEARCHES[operator];
  if (search) {
    const language = modifier ? `${bind(statement, modifier)}::regconfig, ` : '';
    return `${left} @@ ${search}(${language}${bind(statement, value)})`;
  }
  const isPattern = operator === 'like' || operator === 'ilike';
  const right = bind(statement, isPattern ? (value as string).replaceAll('*', '%') : value);
  return `${left} ${OPERATORS[operator]} ${modifier ? `${modifier}(${right})` : right}`;
}
