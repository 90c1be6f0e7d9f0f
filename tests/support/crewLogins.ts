import { startSession } from '../../local/auth/sessions.ts';
import type { TestBackend } from './backend.ts';
import { people, type PersonName } from './people.ts';

/** Calls a function as the Team screen does: past the app's client, with the session's token alone. */
export async function callPlainly(
  { regions }: TestBackend,
  who: PersonName | 'nobody',
  name: string,
  body: unknown,
) {
  const { url, keys } = regions.AU;
  const token =
    who === 'nobody' ? keys.anonKey : (await startSession(regions.AU, people[who].id)).access_token;
  const response = await fetch(`${url}/functions/v1/${name}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  });
  return { status: response.status, answer: await response.json() };
}
