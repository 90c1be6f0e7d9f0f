/*
 * Builds and tidies a property's phone and email entries. Client contacts are copied into the
 * property's own shape, with listed phones winning over the single one, and a finished list is
 * reduced to its filled entries.
 */
import { isRecord } from '@/core/json';
import { readClientPhones } from '../clientSearch';
import type { Client, ClientPhone } from '../types';

/** An entry of a property's `phones` or `emails`. */
export interface PropertyContact {
  label: string | null;
  phone?: string;
  email?: string;
  is_default: boolean;
  use_whatsapp?: true;
}

export type ContactKind = 'phone' | 'email';

export type ClientContact = Partial<Pick<Client, 'phone' | 'phones' | 'email'>>;

/** The client's contacts, for a property that has none of its own. */
export function prefillPropertyContacts(client?: ClientContact | null) {
  // Anything but an array counts as no phones, and members that aren't records are dropped before
  // they are read.
  const entries = Array.isArray(client?.phones) ? client.phones.filter(isRecord) : [];
  const listed = readClientPhones(entries).map(contactOf);
  return {
    phones: listed.length ? listed : onlyContact('phone', client?.phone),
    emails: onlyContact('email', client?.email),
  };
}

const contactOf = ({ label, phone, is_default, use_whatsapp }: ClientPhone): PropertyContact => ({
  label: label ?? null,
  phone: phone.trim(),
  is_default,
  ...(use_whatsapp && { use_whatsapp }),
});

const onlyContact = (kind: ContactKind, text?: string | null): PropertyContact[] =>
  text?.trim() ? [{ label: null, [kind]: text.trim(), is_default: true }] : [];

/** Trimmed, without blank entries, and with exactly one default. */
export function normalizePropertyContacts(
  list: readonly PropertyContact[],
  kind: ContactKind,
): PropertyContact[] {
  const filled = list.filter((entry) => entry[kind]?.trim());
  // If several entries are marked, the first of them wins; if none is, the first filled entry
  // does. An empty list stays empty.
  const usual = filled.find((entry) => entry.is_default) ?? filled[0];
  // Compared by identity, so two separate entries with the same number don't both become the
  // default.
  return filled.map((entry) => ({ ...entry, [kind]: entry[kind]?.trim(), is_default: entry === usual }));
}
