import { onTestFinished } from 'vitest';
import { getLanguage, lookUpIn } from '../../src/i18n/messages.ts';

// Steps that owners of both languages take name what they tap by its key.
export { frequencyLabel, t, tPlural } from '../../src/i18n/messages.ts';

/** From now on those steps look for Spanish names, until the test ends. */
export function expectSpanish(): void {
  lookUpIn('es');
  onTestFinished(() => lookUpIn('en'));
}

/** How the app writes a day such as "2025-03-04" for an Australian owner, or for one who reads Spanish. */
export const dayInWords = (day: string, options: Intl.DateTimeFormatOptions): string =>
  new Date(day).toLocaleDateString(getLanguage() === 'es' ? 'es-419' : 'en-AU', {
    ...options,
    timeZone: 'UTC',
  });
