import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import '../../../tests/support/screens';
import { findAndPress } from '../../../tests/support/taps';
import { t } from '@/i18n/messages';
import { AddWorkerModal } from './AddWorkerModal';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

test('a team that can’t be read is no missing team, and is there after another try', async () => {
  const { id } = people.owner;
  const outage = backend.faults.next(
    { path: '/rest/v1/rpc/get_team_directory' },
    { status: 500, body: {} },
    { times: Infinity },
  );
  const run = {
    businessId: id,
    ownerId: id,
    scheduledDate: '2026-03-02',
    dayPendingJobs: [],
    isOffline: false,
  };
  render(<AddWorkerModal visible {...run} onApplied={vi.fn()} onClose={vi.fn()} />);
  const retry = await screen.findByRole('button', { name: t('common.retry') });
  expect(screen.queryByText(t('runHeader.awNoTeamTitle'))).toBeNull();
  outage.release();
  retry.click();
  await findAndPress(/Cora/);
});
