import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setCachedUserId } from '@/core/identity';
import { clockInOffline } from '@/core/offline/writers';
import { resumeEvents } from '@/core/session';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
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

test('who was switched off while their hours waited on the phone is told that these haven’t been sent', async () => {
  await signInApp(backend, 'switchedOff');
  setCachedUserId(people.switchedOff.id);
  await clockInOffline({ id: 'shift' });
  render(<DeactivatedNotice />);
  await screen.findByText(/hours or other changes haven’t been sent/);
});
