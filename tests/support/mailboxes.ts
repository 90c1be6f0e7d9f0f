import type { Region } from '../../local/region.ts';
import type { MailboxKind } from '../../supabase/functions/_shared/mail/mailboxWire.ts';
import type { TestBackend } from './backend.ts';
import { callFunction } from './functions.ts';
import { follow } from './cards.ts';
import type { PersonName } from './people.ts';

/** What the owner does on the provider's page, and where it leads the browser in the end. */
export async function consent(url: string, choice = 'allow', email = 'olive@own.example'): Promise<URL> {
  const body = new URLSearchParams({ choice, email });
  const response = await fetch(url, { method: 'POST', body, redirect: 'manual' });
  return new URL(await follow(response.headers.get('location')!));
}

export async function connectMailbox(
  backend: TestBackend,
  kind: MailboxKind,
  {
    who = 'owner',
    choice,
    email,
    region,
  }: { who?: PersonName; choice?: string; email?: string; region?: Region } = {},
) {
  const { url } = await callFunction(backend, who, `${kind}-sender/init`, {}, region);
  const result = (await consent(url, choice, email)).searchParams.get('result');
  return callFunction(backend, who, `${kind}-sender/complete`, { result }, region);
}
