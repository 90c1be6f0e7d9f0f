import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { __registerDialogHost, type DialogHost } from './dialogs';
import { ensureModelConsent, fetchModelTerms } from './modelConsent';

const backend = freshBackend();
const phone = freshPhone(backend);
const CALL = { path: '/functions/v1/model-consent' };

const asked = vi.fn<DialogHost>();
__registerDialogHost(asked);
beforeEach(() => asked.mockReset());

test('each member is asked once, and after a no only where there is no other way', async () => {
  asked.mockResolvedValueOnce(null); // closed without an answer
  expect(await ensureModelConsent('reading')).toBe(false);
  expect(await fetchModelTerms()).toMatchObject({ agreed: null });

  asked.mockResolvedValueOnce(false);
  expect([await ensureModelConsent('reading'), await ensureModelConsent('reading')]).toEqual([false, false]);
  expect(asked).toHaveBeenCalledTimes(2);
  expect(asked).toHaveBeenLastCalledWith(
    expect.objectContaining({ title: 'Let AI from Sample Labs help you?' }),
  );

  asked.mockResolvedValueOnce(true);
  const isNeeded = true;
  expect(await ensureModelConsent('reading', { isNeeded })).toBe(true);
  expect([await ensureModelConsent('reading'), await ensureModelConsent('reading', { isNeeded })]).toEqual([
    true,
    true,
  ]);
  expect(await fetchModelTerms()).toMatchObject({ agreed: true });
  expect(asked).toHaveBeenCalledTimes(3);

  await phone.signIn('office');
  await ensureModelConsent('reading');
  expect(asked).toHaveBeenCalledTimes(4);
});

test('nobody is asked about what the model is not there for, or when that can’t be told', async () => {
  await phone.signIn('crew');
  backend.faults.next(CALL, 'cut');
  expect(await ensureModelConsent('reading')).toBe(true);
  expect(await ensureModelConsent('help')).toBe(true);
  expect(asked).not.toHaveBeenCalled();
});

test('an agreement that could not be saved is asked for again', async () => {
  await phone.signIn('stranger');
  await fetchModelTerms();
  asked.mockResolvedValue(true);
  backend.faults.next(CALL, 'cut');
  await ensureModelConsent('reading');
  await ensureModelConsent('reading');
  await ensureModelConsent('reading');
  expect(asked).toHaveBeenCalledTimes(2);
});
