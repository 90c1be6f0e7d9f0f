import { isEmailAddress } from '../../../supabase/functions/_shared/emailAddress';
import type { ClientPhone } from '../types';

export const PHONE_LABELS = ['Personal', 'Work', 'Other'] as const;
export const MOST_PHONES = 4;

/** Removes an extension, such as "ext. 12" or ",12", as its digits would change the number. */
export const cleanPhone = (text: string): string =>
  text.replace(/(\d[^a-z,;#]*)[a-z,;#].*/is, '$1').replace(/[^\d+]/g, '');

/** An offline note has one field for both, "Name / Phone". */
export function splitNotedName(text: string): { name: string; phone: string } {
  const found = /\+?\(?\d[\d\s().-]{6,}\d/.exec(text)?.[0];
  if (!found) return { name: text, phone: '' };
  const phone = found.replace(/^\(([^)]*)$/, '$1'); // of "Sue (0412 345 678)"
  const around = text.split(phone).map((part) => part.replace(/^[\s,;:/)–-]+|[\s,;:/(–-]+$/g, ''));
  return { name: around.filter(Boolean).join(' ') || text, phone };
}

/** True also for an empty text. */
export const isLikelyEmail = (text: string): boolean => !text.trim() || isEmailAddress(text.trim());

export const makeEmptyPhone = (isDefault = false): ClientPhone => ({
  label: 'Personal',
  phone: '',
  is_default: isDefault,
  use_whatsapp: false,
});

export const defaultPhoneOf = (phones: readonly ClientPhone[]): ClientPhone | undefined =>
  phones.find(({ is_default }) => is_default) ?? phones[0];

/** The list with exactly one default entry. */
export const withDefault = (phones: readonly ClientPhone[], chosen = defaultPhoneOf(phones)): ClientPhone[] =>
  phones.map((entry) => ({ ...entry, is_default: entry === chosen }));
