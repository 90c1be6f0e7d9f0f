import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { pause } from '@/core/net';
import { links } from '@/platform/links';
import type { NewRow } from '../../../../local/rows';
import { renderContract } from '../../../../supabase/functions/_shared/contracts/render';
import { signInApp } from '../../../../tests/support/app';
import { freshBackend } from '../../../../tests/support/backend';
import { people } from '../../../../tests/support/people';
import { aClient, aContract } from '../../../../tests/support/records';
import { findAndPress, press } from '../../../../tests/support/taps';
import { toContractRow } from '../contractRow';
import { ContractViewerModal } from './ContractViewerModal';

const backend = freshBackend();
const client = aClient();
const AT = '2026-03-02T15:30:00+00:00';
const HISTORY = { path: '/rest/v1/contract_events' };

const sent = (state = 'TX') => {
  const terms = { client: { state }, serviceDescription: 'Mowing' };
  return { status: 'sent' as const, terms, rendered: { ...renderContract(terms) } as never };
};
const signature = { signed_at: AT, signed_name: 'Gil Park' };

beforeAll(async () => {
  await backend.insert('clients', [client]);
  await signInApp(backend, 'owner');
});
beforeEach(() => {
  backend.faults.reset();
  setCachedCountry('US');
});

async function aSaved(
  fields: Partial<ReturnType<typeof aContract>>,
  events: Partial<NewRow<'contract_events'>>[] = [],
) {
  const row = aContract({ client_id: client.id, ...fields });
  await backend.insert('contracts', [row]);
  await backend.insert(
    'contract_events',
    events.map((event) => ({ contract_id: row.id, kind: 'viewed', created_at: AT, ...event })),
  );
  return toContractRow(row)!;
}

function open(contract: Awaited<ReturnType<typeof aSaved>>) {
  const draw = (shown: typeof contract | null) => (
    <ContractViewerModal visible={!!shown} contract={shown} onClose={() => {}} />
  );
  const { rerender } = render(draw(contract));
  return { show: (next: typeof contract | null) => rerender(draw(next)) };
}

const page = () => document.body.textContent.replace(/\s/g, ' ');

test.each([
  [
    'a signed contract',
    { ...sent(), ...signature, status: 'signed' as const, cooling_off_deadline: '2026-03-05' },
    [
      'Signed Mar 2, 2026, 12:00 PM by Gil Park',
      'until midnight at the end of Mar 5, 2026',
      'Network address seen: not recorded',
      'you refund within 10 business days',
    ],
    ['Not signed yet'],
  ],
  [
    'one that its client in California cancelled',
    {
      ...sent('CA'),
      ...signature,
      status: 'cancelled' as const,
      cancelled_by: 'client' as const,
      cancelled_at: AT,
    },
    [
      'Client cancelled Mar 2, 2026',
      'Refund any payment within 10 calendar days',
      'Signed Mar 2, 2026, 12:00 PM by Gil Park',
    ],
    ['Network address'],
  ],
  [
    'one under notice',
    {
      ...sent(),
      ...signature,
      status: 'cancelled' as const,
      cancelled_at: AT,
      effective_end_date: '2026-04-01',
    },
    ['Notice given', 'Service will end on Apr 1, 2026'],
    ['Refund any payment'],
  ],
  ['one that waits', sent(), ['Not sent', 'Not signed yet', 'NOTICE OF CANCELLATION'], ['Open the PDF']],
])('%s tells what it must', async (_case, fields, said, unsaid) => {
  open(await aSaved(fields));
  for (const text of said) expect(page()).toContain(text);
  for (const text of unsaid) expect(page()).not.toContain(text);
});

test('the history is told from the start, each line with what is known', async () => {
  const contract = await aSaved(sent(), [
    { kind: 'handoff', channel: 'share', detail: { outcome: 'dismissed' } },
    { kind: 'repainted', created_at: '2026-03-03T15:30:00Z' },
  ]);
  open(contract);
  await screen.findByText(/Update/);
  expect(page()).toContain(
    'Mar 2, 2026, 12:00 PM — Text / share opened · share · closed without sharing' +
      'Mar 3, 2026, 12:00 PM — Update',
  );
});

test('a history that comes late is not shown with another contract', async () => {
  const [slow, next] = [
    await aSaved(sent(), [{ kind: 'signed' }]),
    await aSaved(sent(), [{ kind: 'viewed' }]),
  ];
  const late = backend.faults.next(HISTORY, 'late-answer');
  const { show } = open(slow);
  await waitFor(() => expect(backend.faults.requests(HISTORY)).toHaveLength(1));
  show(next);
  await screen.findByText(/Opened by the client/);
  late.release();
  await act(() => pause(100)); // until it has arrived
  expect(page()).not.toContain('— Signed');

  show(null);
  backend.faults.next(HISTORY, 'cut', { times: Infinity });
  show(next);
  await screen.findByRole('alert', { name: /No connection/ });
});

test("the business's own PDF opens once a press, and is missed when it is gone", async () => {
  const opening = vi.spyOn(links, 'open').mockResolvedValue();
  const path = `${people.owner.id}/contracts/own.pdf`;
  const bucket = (await backend.clientFor('owner')).storage.from('contract-documents');
  await bucket.upload(path, new Uint8Array(4), { contentType: 'application/pdf' });
  const upload = { ...sent(), source: 'upload' as const, document_name: 'Own terms.pdf' };
  const { show } = open(await aSaved({ ...upload, document_path: path }));
  expect(page()).toContain('Own terms.pdf');
  press('Open the PDF');
  press('Open the PDF');
  await waitFor(() => expect(opening).toHaveBeenCalled());
  expect(opening.mock.calls).toEqual([[expect.stringContaining('own.pdf')]]);

  show(await aSaved({ ...upload, document_path: `${people.owner.id}/contracts/gone.pdf` }));
  await findAndPress('Open the PDF');
  await screen.findByRole('alert', { name: /PDF for this contract can’t be found/ });
});
