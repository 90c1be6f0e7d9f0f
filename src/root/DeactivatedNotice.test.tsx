import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { resumeEvents } from '@/core/session';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { DeactivatedNotice } from './DeactivatedNotice';

const backend = freshBackend();

test('who comes back to the app has their sign-in renewed, which shows whether they were switched on again', async () => {
  await signInApp(backend, 'switchedOff');
  render(<DeactivatedNotice />);
  await screen.findByRole('button', { name: /sign out/i });
  const renewals = () => backend.faults.requests({ path: /auth.*token/ });
  expect(renewals()).toEqual([]);
  resumeEvents._emit();
  await vi.waitFor(() => expect(renewals()).not.toEqual([]));
});
