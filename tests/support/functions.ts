import { startSession } from '../../local/auth/sessions.ts';
import type { Region } from '../../local/region.ts';
import type { TestBackend } from './backend.ts';
import { people, type PersonName } from './people.ts';

/** What an edge function answers to the app's client, also when it refuses. */
export async function callFunction(
  backend: TestBackend,
  who: PersonName | 'nobody',
  name: string,
  body: object,
  region?: Region,
) {
  const app = await backend.clientFor(who, region);
  const { data, error } = await app.functions.invoke(name, { body });
  return error ? await (error.context as Response).json() : data;
}

/** The members allow the outside model to read what they send. */
export async function agreeToModel(backend: TestBackend, ...members: PersonName[]): Promise<void> {
  const company = backend.regions.AU.settings.MODEL_COMPANY!;
  const consents = members.map((who) => ({ user_id: people[who].id, company, agreed: true }));
  await backend.insert('model_consents', consents);
}

/** Calls a function as the Team screen does: without the app's client, and with only the session's token. */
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
