import type { Catalog, DbFunction } from './catalog.ts';
import { RestError, UnknownName } from './errors.ts';
import type { Ask } from './request.ts';
import { bind, quote, tableName, type Statement } from './statement.ts';

/** The function that takes these arguments; some names stand for several functions. */
export function findFunction({ functions }: Catalog, name: string, given: string[]): DbFunction {
  const found = (functions.get(name) ?? []).filter(
    ({ args }) =>
      given.every((arg) => args.some((known) => known.name === arg)) &&
      args.every((known) => known.isOptional || given.includes(known.name)),
  );
  if (found.length === 1) return found[0]!;
  if (!found.length) {
    const call = given.length ? `public.${name}(${given.join(', ')})` : `public.${name} without parameters`;
    throw new UnknownName(404, 'PGRST202', `Could not find the function ${call} in the schema cache`);
  }
  const choices = found.map(
    ({ args }) => `public.${name}(${args.map((arg) => `${arg.name} => ${arg.type}`).join(', ')})`,
  );
  throw new RestError(
    300,
    'PGRST203',
    `Could not choose the best candidate function between: ${choices.join(', ')}`,
    null,
    'Try renaming the parameters or the function itself in the database so function overloading can be resolved',
  );
}

/** Selects `columns` of the function's rows `result`, or its value as the column `value`. */
export function callSql(statement: Statement, fn: DbFunction, { body, query }: Ask, columns: string): string {
  const given = fn.args.filter(({ name }) => Object.hasOwn(body?.rows[0] ?? query.args, name));
  const passed = given.map(({ name, type }) => {
    const value = body ? `args.${quote(name)}` : `${bind(statement, query.args[name])}::${type}`;
    return `${quote(name)} => ${value}`;
  });
  const types = given.map(({ name, type }) => `${quote(name)} ${type}`).join(', ');
  const args = body && types ? `json_to_record(${bind(statement, body.text)}::json) as args(${types}), ` : '';
  const call = `${args}${tableName(fn.name)}(${passed.join(', ')})`;
  return fn.returns === 'row'
    ? `select ${columns} from ${call} as result`
    : `select result.value from ${call} as result(value)`;
}
