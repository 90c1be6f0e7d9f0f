import { inEveryLanguage, type TextKey } from '@/i18n/messages';

// Jobs without an address or a client have a placeholder text, in the language in which they were formatted. Here it
// becomes null again.

const unlessPlaceholder =
  (key: TextKey) =>
  (text?: string | null): string | null => {
    const trimmed = text?.trim();
    return trimmed && !inEveryLanguage(key).includes(trimmed) ? trimmed : null;
  };

export const realAddress = unlessPlaceholder('home.noAddressFallback');
export const realClientName = unlessPlaceholder('dayClosure.unknown');
