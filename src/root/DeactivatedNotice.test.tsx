import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { adoptRegionalSession } from '@/core/backend/client';
import { getBundledRegionConfig } from '@/core/backend/state';
import { resumeEvents } from '@/core/session';
import { startSession } from '../../local/auth/sessions.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { followAuthEvents } from './authEvents';
import { DeactivatedNotice } from './DeactivatedNotice';
import { connectReplay } from './replaySteps';
import { createRoot } from './root';

const backend = freshBackend();
connectReplay();

test('who is switched on again gets in when they come back to the app', async () => {
  const { id } = people.switchedOff;
  await adoptRegionalSession(getBundledRegionConfig('AU')!, await startSession(backend.regions.AU, id));
  const root = createRoot();
  const stop = followAuthEvents(root);
  await vi.waitFor(() => expect(root.get()).toMatchObject({ authGate: 'allowed', role: 'deactivated' }));
  render(<DeactivatedNotice />);
  await screen.findByRole('button', { name: /sign out/i });

  await backend.regions.AU.db.query('update business_members set is_active = true where user_id = $1', [id]);
  resumeEvents._emit();
  await vi.waitFor(() => expect(backend.faults.requests({ path: /auth.*token/ })).toHaveLength(1));
  await vi.waitFor(() => expect(root.get()).toMatchObject({ role: 'operator', startRoute: 'OperatorHome' }));
  stop();
});
