import { expect, test, vi } from 'vitest';
import { aWizard } from '../../tests/support/wizard.ts';
import { savesEnded, whileSaving } from './saving';

test('a booking that ends late is told to the caller, but not over a later opening', () => {
  const first = aWizard();
  first.hide();
  first.props.onSuccess();
  expect(first.told.onSuccess).toHaveBeenCalledOnce();

  const second = first.reopen();
  first.store.set({ stepMessage: 'Late' });
  first.props.onJobBooked?.('2026-03-02');
  first.props.onSuccess();
  first.props.onClose();
  expect(first.told.onSuccess).toHaveBeenCalledOnce();
  expect(first.told.onJobBooked).not.toHaveBeenCalled();
  expect(first.told.onClose).not.toHaveBeenCalled();
  expect(second.store.get().stepMessage).toBeNull();
  expect(second.store.get().bookingId).not.toBe(first.store.get().bookingId);
});

test('the mode stays as it was at the opening', () => {
  const w = aWizard({}, { startAsQuote: true });
  w.update({ visible: true, ...w.told, seasonalMode: true, dayStartTime: '08:00' });
  expect(w.props).toMatchObject({ startAsQuote: true, seasonalMode: undefined, dayStartTime: '08:00' });
});

test('one save runs at a time, and others can wait for its end, however it ends', async () => {
  const w = aWizard();
  const answer = Promise.withResolvers<void>();
  const [again, waiter] = [vi.fn(async () => {}), vi.fn()];
  const saved = whileSaving(w, () => answer.promise);
  const waited = savesEnded().then(waiter);
  await whileSaving(w, again);
  expect(again).not.toHaveBeenCalled();
  expect(waiter).not.toHaveBeenCalled();

  answer.reject(new Error('Refused'));
  await expect(saved).rejects.toThrow('Refused');
  await waited;
  expect(w.store.get().saving).toBe(false);
});
