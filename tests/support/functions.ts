import type { TestBackend } from './backend.ts';
import type { PersonName } from './people.ts';

/** What an edge function answers to the app's client, also when it refuses. */
export async function callFunction(
  backend: TestBackend,
  who: PersonName | 'nobody',
  name: string,
  body: object,
) {
  const app = await backend.clientFor(who);
  const { data, error } = await app.functions.invoke(name, { body });
  return error ? await (error.context as Response).json() : data;
}
