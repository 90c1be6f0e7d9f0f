import type { Context } from 'hono';
import { z } from 'zod';
import { AuthError } from './errors.ts';

export const email = z
  .email('Unable to validate email address: invalid format')
  .max(255, 'Unable to validate email address: invalid format')
  .toLowerCase();

export const metadata = z.record(z.string(), z.unknown());

export async function readBody<T>(c: Context, schema: z.ZodType<T>): Promise<T> {
  const body: unknown = await c.req.json().catch(() => {
    throw new AuthError(400, 'bad_json', 'Could not parse request body as JSON');
  });
  return checked(schema, body);
}

export function checked<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  const [issue] = result.error.issues;
  throw new AuthError(400, 'validation_failed', issue?.message ?? 'Invalid request');
}
