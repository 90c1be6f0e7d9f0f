import { withoutAccents } from '../../supabase/functions/_shared/bank/payerText';
import type { Client, ClientPhone } from './types';

// Several screens search for clients by these rules.

type Text = string | null | undefined;

/** `phones` is as stored: see `readClientPhones`. */
export type SearchableClient = { phones?: unknown } & Partial<
  Pick<Client, 'name' | 'phone' | 'email' | 'invoice_email' | 'address_text'>
>;

/** Best match first */
const TIERS = ['name', 'contact', 'address'] as const;
export type MatchTier = (typeof TIERS)[number];

const PHONE_LIKE = /^[\d\s+().-]+$/;

export const normaliseClientQuery = (query: Text): string => (query ?? '').trim().toLowerCase();

/** Turns "José O’Brien" into "jose o'brien", as most people type it. */
function asTyped(text: string): string {
  const lower = text.toLowerCase();
  return /[\u0080-\uffff]/.test(lower) ? withoutAccents(lower).replace(/[‘’]/g, "'") : lower;
}

const contains = (text: unknown, query: string): boolean =>
  typeof text === 'string' && asTyped(text).includes(query);

const digitsOf = (text: string): string => text.replace(/\D/g, '');

/** The search ignores the national 0 only if at least this many digits remain. Fewer would match too many numbers. */
const SHORTEST_NUMBER = 7;

/** From abroad, "0412…" is "+61 412…" or "+61 (0)412…". The digits after the national 0 are always the same. */
const withoutNationalZero = (phone: string): string => digitsOf(phone.replace('(0)', '')).replace(/^0/, '');

function isSameNumber(phone: string, query: string): boolean {
  const wanted = withoutNationalZero(query);
  if (wanted.length < SHORTEST_NUMBER) return false;
  const known = withoutNationalZero(phone);
  return known.includes(wanted) || (known.length >= SHORTEST_NUMBER && wanted.includes(known));
}

function matchesContact(client: SearchableClient, query: string): boolean {
  const phones = [client.phone, ...readClientPhones(client.phones).map(({ phone }) => phone)];
  if ([client.email, client.invoice_email, ...phones].some((text) => contains(text, query))) return true;
  const digits = PHONE_LIKE.test(query) ? digitsOf(query) : '';
  return (
    !!digits &&
    phones.some(
      (phone) =>
        typeof phone === 'string' && (digitsOf(phone).includes(digits) || isSameNumber(phone, query)),
    )
  );
}

const MATCHES: Record<MatchTier, (client: SearchableClient, query: string) => boolean> = {
  name: ({ name }, query) => !query || contains(name, query),
  contact: matchesContact,
  address: ({ address_text }, query) => contains(address_text, query),
};

export function clientMatchTier(client: SearchableClient, query: Text): MatchTier | null {
  const wanted = asTyped(normaliseClientQuery(query));
  return TIERS.find((tier) => MATCHES[tier](client, wanted)) ?? null;
}

export const clientMatchesQuery = (client: SearchableClient, query: Text): boolean =>
  clientMatchTier(client, query) !== null;

/** Returns only the best matches: if any name matches, contacts and addresses don't count. */
export function filterRowsByClientQuery<Row>(
  rows: readonly Row[],
  clientOf: (row: Row) => SearchableClient | null | undefined,
  query: Text,
): readonly Row[] {
  const wanted = asTyped(normaliseClientQuery(query));
  if (!wanted) return rows;
  for (const tier of TIERS) {
    const found = rows.filter((row) => {
      const client = clientOf(row);
      return !!client && MATCHES[tier](client, wanted);
    });
    if (found.length) return found;
  }
  return [];
}

export const filterClientsByQuery = <Client extends SearchableClient>(
  clients: readonly Client[],
  query: Text,
): readonly Client[] => filterRowsByClientQuery(clients, (client) => client, query);

/** The usable entries of a client's `phones`. In older rows these are plain texts. */
export function readClientPhones(stored: unknown): ClientPhone[] {
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((entry: unknown) => {
    const { phone, label, is_default, use_whatsapp }: Record<string, unknown> =
      typeof entry === 'string' ? { phone: entry } : Object(entry);
    if (typeof phone !== 'string' || !phone.trim()) return [];
    return {
      phone,
      ...(typeof label === 'string' && { label }),
      is_default: is_default === true,
      use_whatsapp: use_whatsapp === true,
    };
  });
}
