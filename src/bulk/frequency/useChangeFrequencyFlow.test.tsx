import { randomUUID } from 'node:crypto';
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, __registerToastHost } from '@/core/dialogs';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import * as net from '@/core/net';
import { mergeServerJobs } from '@/core/offline/caches';
import { queueJobChange } from '@/jobs/writes/writeJob';
import { connectReplay } from '@/root/replaySteps';
import { storage } from '@/platform/storage';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { dayIn } from '../../../tests/support/sms.ts';
import { useChangeFrequencyFlow, type ChangeFrequencyFlowState as Flow } from './useChangeFrequencyFlow';

const backend = freshBackend();
const DRAFT = `@change_frequency_draft:${people.owner.id}`;
const START = { method: 'POST', path: '/rest/v1/rpc/start_frequency_change' };
const PROCESS = { method: 'POST', path: '/rest/v1/rpc/process_frequency_change' };
const ACKNOWLEDGE = { method: 'POST', path: '/rest/v1/rpc/acknowledge_frequency_change' };

const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);
const until = (check: () => unknown) => waitFor(check, { interval: 10 });
let toasts: string[];

beforeEach(async () => {
  backend.faults.reset();
  await signInApp(backend, 'owner');
  await storage.remove(DRAFT);
  await sql('delete from frequency_changes');
  await sql(`update jobs set archived = true where status = 'pending' and seasonal_plan_id is null`);
  for (const name of ['Jim', 'Kay']) {
    const client = aClient({ id: randomUUID(), user_id: people.owner.id, name });
    await backend.insert('clients', [client]);
    await backend.insert('jobs', [
      {
        user_id: people.owner.id,
        client_id: client.id,
        service_type: 'Mowing',
        price: 60,
        duration_minutes: 60,
        frequency: 'Fortnightly',
        visit_number: 1,
        scheduled_date: dayIn(4),
      },
    ]);
  }
  await sql('update user_schedules set is_active = true, max_minutes = 480');
  toasts = [];
  __registerToastHost(({ message }) => toasts.push(message));
  __registerDialogHost(async () => true);
});
afterEach(() => void vi.restoreAllMocks());

async function openSheet() {
  const onSuccess = vi.fn<() => void>();
  const view = renderHook((visible) => useChangeFrequencyFlow({ visible, onSuccess, onClose: () => {} }), {
    initialProps: true,
  });
  const flow = () => view.result.current;
  const shows = (values: object) => until(() => expect(flow()).toMatchObject(values));
  /** Doesn't wait for the action's end. */
  const tap = (action: (flow: Flow) => unknown) => act(() => void action(flow()));
  await shows({ loading: false });
  return {
    flow,
    shows,
    tap,
    onSuccess,
    checkPlan() {
      tap((now) => now.toggleChip('Fortnightly'));
      tap((now) => now.goFrequency());
      tap((now) => now.goCheck());
    },
    close() {
      tap((now) => now.close());
      view.rerender(false);
    },
    reopen: () => view.rerender(true),
  };
}

async function startedSheet() {
  const sheet = await openSheet();
  sheet.checkPlan();
  sheet.tap((flow) => flow.confirm());
  return sheet;
}

const FINISHED = { step: 'progress', detail: { status: 'finished', changed: 2 } };

test('a selection comes back as a draft for a week', async () => {
  const sheet = await openSheet();
  sheet.checkPlan();
  sheet.close();
  expect(toasts).toEqual(['Draft saved. No jobs changed.']);
  expect(sheet.onSuccess).not.toHaveBeenCalled();

  sheet.reopen();
  await sheet.shows({ step: 'which', draftRestored: 2, target: 'Monthly (4w)' });
  sheet.close();

  const draft = JSON.parse((await storage.get(DRAFT))!);
  await storage.set(DRAFT, JSON.stringify({ ...draft, savedAt: Date.now() - 7 * 86_400_000 }));
  sheet.reopen();
  await sheet.shows({ loading: false, draftRestored: null, target: null });
});

test('a failed load leaves the draft alone', async () => {
  await storage.set(DRAFT, 'as it was');
  setOnline(false);
  const sheet = await openSheet();
  expect(sheet.flow().loadError).toBe('offline');
  sheet.close();
  expect(await storage.get(DRAFT)).toBe('as it was');
});

test('closed and opened again while the start waits, the sheet shows the change and no draft', async () => {
  const waiting = backend.faults.next(START, 'stall');
  const sheet = await startedSheet();
  sheet.close();
  sheet.reopen();
  await until(() => expect(backend.faults.requests(START)).toHaveLength(1));
  waiting.release();
  await sheet.shows(FINISHED);
  expect(toasts).toEqual([]);
  expect(await storage.get(DRAFT)).toBeNull();
});

test('a start that fails after closing leaves the selection for the next opening', async () => {
  backend.faults.next(START, 'cut');
  const sheet = await startedSheet();
  sheet.close();
  sheet.reopen();
  await sheet.shows({ step: 'which', draftRestored: 2 });
  expect(toasts).toEqual([]);
});

test('confirming again after a lost answer follows the same change', async () => {
  backend.faults.next(START, 'lost-answer');
  const sheet = await startedSheet();
  await sheet.shows({ step: 'check', busy: false, actionError: expect.any(String) });
  sheet.tap((flow) => [flow.confirm(), flow.confirm()]);
  await sheet.shows(FINISHED);
  expect(backend.faults.requests(START)).toHaveLength(2);
  expect(toasts).toEqual([]);

  sheet.close();
  expect(sheet.onSuccess).toHaveBeenCalledOnce();
  await until(() => expect(backend.faults.requests(ACKNOWLEDGE)[0]?.status).toBeLessThan(300));
  sheet.reopen();
  await sheet.shows({ loading: false, step: 'which', lastChange: { changed: 2 } });
});

test('a start whose answer is lost may have changed jobs, and leaves no draft of them', async () => {
  backend.faults.next(START, 'lost-answer');
  const sheet = await startedSheet();
  await sheet.shows({ actionError: expect.stringContaining('may have gone through') });
  sheet.close();
  expect(toasts).toEqual([]);

  sheet.reopen();
  await sheet.shows(FINISHED);
  sheet.close();
  await until(() => expect(backend.faults.requests(ACKNOWLEDGE)[0]?.status).toBeLessThan(300));
  sheet.reopen();
  await sheet.shows({ loading: false, step: 'which', draftRestored: null });
});

test('checking again after a lost answer leads to the change that began', async () => {
  backend.faults.next(START, 'lost-answer');
  const sheet = await startedSheet();
  await sheet.shows({ busy: false, actionError: expect.any(String) });
  await sql('select advance_frequency_change(id) from frequency_changes');
  sheet.tap((flow) => flow.setStep('frequency'));
  sheet.tap((flow) => flow.goCheck());
  sheet.tap((flow) => flow.confirm());
  await sheet.shows(FINISHED);
});

test('the crew who are told of the change are named', async () => {
  await sql('update jobs set assigned_to = $1 where not archived', people.crew.id);
  const sheet = await startedSheet();
  await sheet.shows(FINISHED);
  await sql(`update frequency_changes set crew_notice = '{"${people.crew.id}": "sent"}'`);
  await sheet.shows({ notified: [expect.any(String)] });
});

test('what the member changed offline is in the book', async () => {
  const { rows } = await sql(
    'select row_to_json(j) as job from jobs j where not archived and visit_number = 1',
  );
  const heads = rows.map(({ job }) => job);
  connectReplay();
  setCachedUserId(people.owner.id);
  setCachedBusinessId(people.owner.id);
  await mergeServerJobs(heads);
  setOnline(false);
  for (const { id } of heads) await queueJobChange({ id, patch: { fixed_start_time: '09:00' } });
  setOnline(true);
  const sheet = await openSheet();
  expect(sheet.flow().candidates).toMatchObject(Array(2).fill({ fixed_start_time: '09:00' }));
});

test.each([
  ['a lost connection', 'cut', { connectionLost: true, actionError: null }],
  [
    'a time-out of the database',
    { status: 500, body: { code: '57014', message: 'canceling statement due to statement timeout' } },
    { connectionLost: false, actionError: expect.any(String) },
  ],
] as const)('%s is shown, and the change goes on by itself', async (_case, fault, shown) => {
  const wait = Promise.withResolvers<void>();
  vi.spyOn(net, 'pause').mockReturnValue(wait.promise);
  backend.faults.next(PROCESS, fault);
  const sheet = await startedSheet();
  await sheet.shows(shown);
  wait.resolve();
  await sheet.shows({ ...FINISHED, connectionLost: false, actionError: null });
});

test('the rest of a paused change is checked again before it continues', async () => {
  backend.faults.next(PROCESS, 'stall');
  const sheet = await startedSheet();
  await sheet.shows({ step: 'progress', busy: false });
  await until(() => expect(backend.faults.requests(PROCESS)).toHaveLength(1));
  sheet.tap((flow) => flow.pause());
  await sheet.shows({ busy: false, change: { status: 'paused', waiting: 2 } });
  sheet.tap((flow) => flow.continueRest());
  await sheet.shows({ step: 'check', busy: false, canChange: true, plan: { same: 2 }, notChanging: [] });
  sheet.tap((flow) => flow.confirm());
  await sheet.shows({ ...FINISHED, continuing: null });
});

test('a series that was edited since is not put back, and can be changed back from there', async () => {
  const sheet = await startedSheet();
  await sheet.shows(FINISHED);
  await sql(
    `update jobs set scheduled_date = $2 where scheduled_date = $1 and archived is not true
       and client_id in (select id from clients where name = 'Kay')`,
    dayIn(4),
    dayIn(5),
  );
  sheet.tap((flow) => flow.putBackAll());
  await sheet.shows({ busy: false, putBackNote: { done: 1 }, keptItems: [{ client_name: 'Kay' }] });
  sheet.tap((flow) => flow.changeKeptBack());
  await sheet.shows({
    step: 'frequency',
    target: 'Fortnightly',
    selectedCandidates: [{ client_name: 'Kay' }],
  });
});
