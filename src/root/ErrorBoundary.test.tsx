import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setLanguage } from '@/i18n/language';
import { updates } from '@/platform/updates';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { getClient } from '@/core/backend/state';
import { DebugLogStore } from '@/core/logging/debugLogStore';
import { ErrorBoundary } from './ErrorBoundary';

const backend = freshBackend();
const outbox = () => backend.regions.AU.outbox.list();

function Broken(): never {
  throw new TypeError('the run has no jobs');
}

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

function crash() {
  render(
    <ErrorBoundary>
      <Broken />
    </ErrorBoundary>,
  );
}

test('a screen that fails to draw gives way to a way out, in the language of the user', async () => {
  crash();
  screen.getByRole('heading', { name: 'Oops! Something went wrong.' });
  screen.getByText('TypeError: the run has no jobs');

  await act(() => setLanguage('es'));
  screen.getByRole('heading', { name: '¡Ups! Algo salió mal.' });
  vi.spyOn(updates, 'reload').mockRejectedValue(new Error('no update service'));
  fireEvent.click(screen.getByRole('button', { name: 'Reiniciar app' }));
  await screen.findByText('Cierra la app por completo y ábrela de nuevo.');
  await act(() => setLanguage('en'));
});

test('the team hears of a crash from who is signed in', async () => {
  await signInApp(backend, 'crew');
  crash();
  await waitFor(() => expect(outbox()).toHaveLength(1));
  expect(outbox()[0]).toMatchObject({ kind: 'chat' });
  const { body } = outbox()[0]!;
  expect(body).toContain(`crash: \`the run has no jobs\`\nUser ${people.crew.id}\n`);
  expect(body).toMatch(/"component_stack":"at Broken/);
  expect(await DebugLogStore.getAll()).toContain('the run has no jobs');

  await getClient().auth.signOut({ scope: 'local' });
  crash();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(backend.faults.requests({ path: '/functions/v1/slack-notify' })).toHaveLength(1);
});
