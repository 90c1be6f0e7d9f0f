import { inEveryLanguage, type TextKey } from '@/i18n/messages';

// Jobs without an address or a client have a placeholder text, in the language in which they were formatted. These
// functions turn it back into null.

const unlessPlaceholder =
  (key: TextKey) =>
  (text?: string | null): string | null => {
    const trimmed = text?.trim();
    return trimmed && !inEveryLanguage(key).includes(trimmed) ? trimmed : null;
  };

export const realAddress = unlessPlaceholder('home.noAddressFallback');
export const realClientName = unlessPlaceholder('dayClosure.unknown');
