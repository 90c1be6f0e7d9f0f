import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setLookupLanguage } from '@/i18n/messages';
import { PreferredDay } from './PreferredDay';

test.each([
  ['en', 'MTWTFSS'],
  ['es', 'LMMJVSD'],
] as const)('days are abbreviated in the app’s language: %s', (language, letters) => {
  setLookupLanguage(language);
  render(<PreferredDay day={null} onChange={vi.fn()} />);
  const days = screen.getAllByRole('button').map(({ textContent }) => textContent);
  expect(days.join('')).toBe(letters);
});
