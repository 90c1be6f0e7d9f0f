import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { crewPhone } from '../../../tests/support/crewDay.ts';
import { until } from '../../../tests/support/homeDay.ts';
import { people } from '../../../tests/support/people.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { setOnline } from '../../../tests/support/network.ts';
import { t } from '@/i18n/messages';
import { writeJob } from '@/jobs/writes/writeJob';
import { minutesOf } from './crewEdit';
import { OperatorEditJobModal } from './OperatorEditJobModal';

const backend = freshBackend();
const phone = crewPhone(backend);
const calls = { onClose: vi.fn(), onUpdate: vi.fn() };

beforeEach(async () => {
  vi.clearAllMocks();
  await phone.sql('truncate user_services');
  await phone.sql(
    "insert into user_services (user_id, service_name, default_price) values ($1, 'Hedge trimming', 185)",
    people.owner.id,
  );
});
afterEach(cleanup);

async function openEditor(duration_minutes: number | null = 45) {
  const id = await phone.book('Abe', { service_type: 'Mowing', duration_minutes, notes: 'Gate 5528' });
  const run = await phone.open();
  const draw = (visible: boolean) => (
    <OperatorEditJobModal visible={visible} job={run.store.findRow(id)!} {...calls} />
  );
  const { rerender } = await act(async () => render(draw(true)));
  show = (visible) => act(async () => rerender(draw(visible)));
  return id;
}
let show: (visible: boolean) => Promise<void>;

const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
const save = () => press('SAVE CHANGES');

test('what the member left as it was stays as the office has changed it since', async () => {
  const id = await openEditor();
  await phone.elsewhere(id, { notes: 'Gate 9999' });
  fireEvent.focus(screen.getByLabelText('Description'));
  type('Description', '');
  await findAndPress(/^Hedge trimming/);
  expect(screen.getByLabelText('DURATION (MINS)')).toHaveProperty('value', '30');
  save();
  await until(() => expect(calls.onClose).toHaveBeenCalledOnce());
  expect(calls.onUpdate).toHaveBeenCalledOnce();
  expect(await phone.read(id)).toMatchObject({
    service_type: 'Hedge trimming',
    duration_minutes: 30,
    notes: 'Gate 9999',
    edited_by: people.crew.id,
    edit_reason: 'Crew edit',
  });
});

test('the services to choose from are listed without their prices', async () => {
  await openEditor();
  fireEvent.focus(screen.getByLabelText('Description'));
  type('Description', '');
  await screen.findByRole('button', { name: 'Hedge trimming' });
});

test('without signal the change waits on the phone, also after a start that the editor doesn’t know of', async () => {
  const id = await openEditor(null);
  await writeJob({ id, patch: { started_at: new Date().toISOString() } });
  setOnline(false);
  type('THIS VISIT', 'Dog inside');
  save();
  await until(() => expect(calls.onClose).toHaveBeenCalledOnce());
  expect(calls.onUpdate).toHaveBeenCalledOnce();
  expect(phone.toasts).toEqual([t('alerts.savedOfflineSync')]);
  setOnline(true);
  await syncOfflineActions();
  expect(await getQueue()).toEqual([]);
  expect(phone.toasts).toHaveLength(1);
  expect(await phone.read(id)).toMatchObject({ notes: 'Dog inside', duration_minutes: null });
});

test('a job that was given to somebody else stays in the editor, which says so', async () => {
  const id = await openEditor();
  await phone.elsewhere(id, { assigned_to: people.office.id });
  type('THIS VISIT', 'Dog inside');
  save();
  await screen.findByText(t('phase3.bookingChanged'));
  expect(screen.getByLabelText('THIS VISIT')).toHaveProperty('value', 'Dog inside');
  expect(calls.onClose).not.toHaveBeenCalled();
  expect((await phone.read(id)).notes).toBe('Gate 5528');
});

test('a note that a colleague has changed too is not queued when the signal goes, or it would be dropped', async () => {
  const id = await openEditor();
  await phone.elsewhere(id, { notes: 'Gate 9999' });
  type('THIS VISIT', 'Dog inside');
  backend.faults.next({ method: 'GET', path: '/rest/v1/jobs' }, 'cut', { times: Infinity });
  save();
  await screen.findByText(t('phase3.bookingChanged'));
  expect(screen.getByLabelText('THIS VISIT')).toHaveProperty('value', 'Dog inside');
  backend.faults.reset();
});

test.each([
  ['is saved', { assigned_to: people.crew.id }, []],
  ['is refused', { assigned_to: people.office.id }, [t('phase3.bookingChanged')]],
])(
  'an editor that was left before its change %s does not close the next one',
  async (_end, elsewhere, toasts) => {
    const id = await openEditor();
    await phone.elsewhere(id, elsewhere);
    type('THIS VISIT', 'Dog inside');
    const held = backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'stall');
    save();
    await show(false);
    await show(true);
    held.release();
    await until(() => expect(calls.onUpdate).toHaveBeenCalledOnce());
    await until(() => expect(phone.toasts).toEqual(toasts));
    expect(calls.onClose).not.toHaveBeenCalled();
  },
);

test.each([
  ['', 30],
  ['0', 30],
  ['soon', 30],
  ['-5', 30],
  ['45', 45],
  [' 90 min', 90],
  ['99999999999', 9999],
])('"%s" minutes are saved as %d', (typed, minutes) => expect(minutesOf(typed)).toBe(minutes));
