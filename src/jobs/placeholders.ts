import { inEveryLanguage, type TextKey } from '@/i18n/messages';

// A job without an address or a client carries a text in their place, in the language of when it was formatted.

const unlessPlaceholder =
  (key: TextKey) =>
  (text?: string | null): string | null => {
    const trimmed = text?.trim();
    return trimmed && !inEveryLanguage(key).includes(trimmed) ? trimmed : null;
  };

export const realAddress = unlessPlaceholder('home.noAddressFallback');
export const realClientName = unlessPlaceholder('dayClosure.unknown');
