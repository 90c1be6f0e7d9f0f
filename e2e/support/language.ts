import { onTestFinished } from 'vitest';
import { getLanguage, setLookupLanguage } from '../../src/i18n/messages.ts';

// Steps for owners of both languages name each button by the key of its text.
export { frequencyLabel, t, tPlural } from '../../src/i18n/messages.ts';

/** Makes these steps look for Spanish texts until the test ends. */
export function lookForSpanish(): void {
  setLookupLanguage('es');
  onTestFinished(() => setLookupLanguage('en'));
}

/** How the app writes a day such as "2025-03-04" for an Australian owner, or for one who reads Spanish. */
export const dayInWords = (day: string, options: Intl.DateTimeFormatOptions): string =>
  new Date(day).toLocaleDateString(getLanguage() === 'es' ? 'es-419' : 'en-AU', {
    ...options,
    timeZone: 'UTC',
  });
