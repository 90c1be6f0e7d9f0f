import type { Context } from 'hono';
import { z } from 'zod';
import { CardsError } from './ledger.ts';

export const cents = z.coerce.number().int().nonnegative();

/** A list in the API's format, complete on its first page. */
export const listAnswer = (data: object[]) => ({ object: 'list', has_more: false, data });

type Nested = { [key: string]: string | Nested };

/** Reads a form whose names nest, such as "line_items[0][quantity]". A list arrives as an object. */
export async function formOf<T extends z.ZodType>(c: Context, schema: T): Promise<z.output<T>> {
  const form: Nested = Object.create(null);
  for (const [name, value] of new URLSearchParams(await c.req.text())) {
    const path = name.replaceAll(']', '').split('[');
    const last = path.pop()!;
    path.reduce((outer, key) => (outer[key] ??= Object.create(null)) as Nested, form)[last] = value;
  }
  const { data, error } = schema.safeParse(form);
  if (error) throw new CardsError(400, z.prettifyError(error), { param: error.issues[0]?.path[0] });
  return data;
}
