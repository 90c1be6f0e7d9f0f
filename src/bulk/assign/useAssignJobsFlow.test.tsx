import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { setOnline } from '../../../tests/support/network';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { useAssignJobsFlow } from './useAssignJobsFlow';

const backend = freshBackend();
const phone = freshPhone(backend);
const { owner, crew } = people;

/** Options that open the flow for the crew member, who leads both jobs. The owner helps on the first. */
async function aDay() {
  const seeds = [
    await phone.job({ assigned_to: crew.id, helper_id: owner.id }),
    await phone.job({ assigned_to: crew.id }),
  ] as const;
  const options = {
    visible: true,
    date: seeds[0].scheduled_date!,
    seeds: [...seeds],
    fromWorker: { id: crew.id, name: 'Cora' },
    ownerId: owner.id,
    fallbackNames: new Map(),
    fallbackCrewIds: [],
    onSuccess: vi.fn(),
  };
  return { seeds, options };
}

async function open() {
  const { seeds, options } = await aDay();
  const { result: flow } = renderHook(() => useAssignJobsFlow(options));
  await waitFor(() => expect(flow.current.tickedJobs).toHaveLength(2));
  return { flow, seeds, onSuccess: options.onSuccess };
}

test('unticking the last job with a helper drops "remove the helper" and closes the review', async () => {
  const { flow, seeds } = await open();
  act(() => flow.current.chooseAction('removeHelper'));
  expect(flow.current).toMatchObject({ step: 2, furthest: 2 });
  act(() => flow.current.toggle(seeds[0].id));
  expect(flow.current).toMatchObject({ action: 'give', furthest: 1, readyToAssign: false });
});

test('opened while the run is being read it lists what that finds; a later read leaves the ticks', async () => {
  const { options, seeds } = await aDay();
  const opened = { ...options, seeds: [seeds[0]], isReading: true };
  const { result: flow, rerender } = renderHook(useAssignJobsFlow, { initialProps: opened });
  rerender({ ...opened, visible: false });
  rerender(opened);
  expect(flow.current).toMatchObject({ loading: true, loadFailed: false });
  rerender({ ...options, isReading: false });
  await waitFor(() => expect(flow.current.tickedJobs).toHaveLength(2));

  act(() => flow.current.toggle(seeds[0].id));
  rerender({ ...options, isReading: true });
  rerender({ ...options, isReading: false });
  expect(flow.current.tickedJobs).toMatchObject([{ id: seeds[1].id }]);
});

test('offline nothing is written; a double tap writes once; an undo that leaves a job says so', async () => {
  const { flow, seeds, onSuccess } = await open();
  act(() => flow.current.chooseAction('takeOff'));
  setOnline(false);
  await act(() => flow.current.confirm());
  expect(flow.current).toMatchObject({ step: 2, error: expect.stringContaining('needs internet') });

  setOnline(true);
  await act(() => Promise.all([flow.current.confirm(), flow.current.confirm()]));
  expect(backend.faults.requests({ method: 'PATCH' })).toHaveLength(2);
  expect(flow.current).toMatchObject({ step: 3, error: null, pushCount: 1, outcome: { left: [] } });
  expect(onSuccess).toHaveBeenCalledOnce();

  await phone.elsewhere(seeds[1].id, { status: 'skipped' });
  expect(await act(() => flow.current.undo())).toBe(false);
  expect(flow.current).toMatchObject({ canUndo: false, undoResult: { left: [{ id: seeds[1].id }] } });
  expect(await phone.read(seeds[0].id)).toMatchObject({ assigned_to: crew.id, helper_id: owner.id });
});
