import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createRegionKeys, signToken } from '../../local/keys.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';

// The functions are read from their folders, so a new one is tested without being listed here.

const backend = freshBackend();

/** Functions that serve callers without a member's session, and how each checks who may call it. */
const OPEN: Record<string, string> = {
  'bank-data-webhook': "the service's signature",
  'inbound-receipts': "the service's signature",
  'resend-webhook': "the service's signature",
  'sms-webhook': "the service's signature",
  'stripe-webhook': "the service's signature",
  'card-link': "the token in a client's link",
  'contract-page': "the token in a client's link",
  'invoice-page': "the token in a client's link",
  'pdf-invoice': "the token in a client's link",
  unsubscribe: "the token in a client's link",
  'mobile-redirect': 'the attempt that an owner began',
  'crew-login': 'the password',
  'client-portal': "a session at the client's address",
  'books-crew-pay': 'the session of an invited accountant',
  'books-receipt': 'the session of an invited accountant',
  'site-sign-in': "the key in a link to the caller's address",
  'region-resolver': 'nothing: it tells anybody which region knows an address, for some addresses an hour',
  'log-events': 'nothing: it keeps the diagnostics of phones that are signed out, too',
};

const names = readdirSync(import.meta.dirname).filter(
  (name) => existsSync(join(import.meta.dirname, name, 'handler.ts')) && !(name in OPEN),
);

const REFUSALS = [
  'not_signed_in',
  'not_authenticated',
  'Not authenticated',
  'unauthorized',
  'access_denied',
  'server_only',
];

test.each(names)('%s refuses a caller without a session before it does anything', async (name) => {
  const { url, keys } = backend.regions.AU;
  const owner = { role: 'authenticated', sub: people.owner.id } as const;
  const forged = await signToken((await createRegionKeys()).secret, owner, 3600);
  for (const token of [keys.anonKey, 'sb_publishable_key', forged]) {
    backend.faults.reset();
    const response = await fetch(`${url}/functions/v1/${name}`, {
      method: 'POST',
      headers: { apikey: keys.anonKey, authorization: `Bearer ${token}` },
      body: '{}',
    });
    const { code, error } = await response.json();
    const hint = `Find the caller before you read the body, and add "verify_jwt = false" to the function's section in supabase/config.toml. A function for people without a session belongs in OPEN`;
    expect(REFUSALS, hint).toContain(code ?? error);
    const asked = backend.faults.requests().map(({ path }) => path);
    expect(asked.filter((path) => path !== '/auth/v1/user')).toEqual([`/functions/v1/${name}`]);
  }
});

test.each(names)(
  "%s doesn't begin without the address of our site, to which clients' links lead",
  async (name) => {
    const { url, keys, settings } = backend.regions.AU;
    const { SITE_URL } = settings;
    delete settings.SITE_URL;
    onTestFinished(() => void (settings.SITE_URL = SITE_URL!));
    const { auth } = await backend.clientFor('owner');
    const token = (await auth.getSession()).data.session!.access_token;
    backend.faults.reset();
    const response = await fetch(`${url}/functions/v1/${name}`, {
      method: 'POST',
      headers: { apikey: keys.serviceRoleKey, authorization: `Bearer ${token}` },
      body: '{}',
    });
    const { code, error } = await response.json();
    expect(code ?? error).toBe('server_misconfigured');
    expect(backend.faults.requests()).toHaveLength(1);
  },
);
