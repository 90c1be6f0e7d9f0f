import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import { getCachedOnlinePaymentsOff } from '@/core/identity';
import { t } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { bankGapField } from './bankGap';
import { toggleOnlinePayments } from './onlinePayments';

const backend = freshBackend();
const phone = ownerSettings(backend);
const RPC = { path: '/rest/v1/rpc/set_online_payments_disabled' };
const PROFILES = { path: '/rest/v1/profiles' };

async function row() {
  const sql = 'select * from profiles where id = $1';
  return (await backend.regions.AU.db.query(sql, [people.owner.id])).rows[0];
}
const showBankDetails = vi.fn<() => void>();
const turn = (accept: boolean) => toggleOnlinePayments(accept, showBankDetails);
const isOn = () => settingsStore().get().onlinePayments;

test.each([
  [{ routing: true, account: true }, 'AU', 'details'],
  [{ account: true }, 'AU', 'account'],
  [{ showOff: true }, 'AU', 'show'],
  [{ routing: true, showOff: true }, 'AU', 'bsb'],
  [{ routing: true }, 'UK', 'sortCode'],
  [{ routing: true }, 'CA', 'routing'],
])('%j in %s asks for "%s"', (gap, country, field) => {
  expect(bankGapField({ routing: false, account: false, showOff: false, ...gap }, country)).toBe(field);
});

test('without bank details on the invoices online payments stay on, and the owner is led to them', async () => {
  await phone.business({ bank_bsb: ' ' });
  await turn(false);
  expect(showBankDetails).toHaveBeenCalledOnce();
  expect(phone.toasts).toEqual([
    t('settings.onlinePaymentsNeedBankField', { field: t('settings.bankFieldBsb') }),
  ]);
  expect([isOn(), (await row()).online_payments_disabled]).toEqual([true, false]);
});

test('bank details that were just typed are stored before online payments go off', async () => {
  await phone.business({ bank_account: '', show_bank_on_invoices: false });
  phone.edit({ bank_account: '5678', show_bank_on_invoices: true });
  const noSave = backend.faults.next({ ...PROFILES, method: 'PATCH' }, 'cut');
  await turn(false);
  expect(isOn()).toBe(true);
  expect(phone.toasts).toContain(t('settings.settingsNotSavedBody'));
  noSave.release();
  await turn(false);
  expect(await row()).toMatchObject({
    bank_account: '5678',
    show_bank_on_invoices: true,
    online_payments_disabled: true,
  });
  expect([isOn(), getCachedOnlinePaymentsOff()]).toEqual([false, true]);

  await phone.business({ bank_account: '' });
  await turn(true);
  expect([isOn(), getCachedOnlinePaymentsOff()]).toEqual([true, false]);
  expect(phone.asked()).toEqual([t('settings.onlinePaymentsConfirmOffTitle')]);
});

test.each([
  ['the answer is lost', 'lost-answer', false, false],
  ['the backend agrees but changes nothing', { status: 204 }, false, true],
  ['it refuses, and the row can’t be read', { status: 500 }, true, true],
] as const)('the stored row decides when %s', async (_case, fault, isUnreadable, stays) => {
  backend.faults.next(RPC, fault);
  if (isUnreadable) backend.faults.next({ ...PROFILES, method: 'GET' }, 'cut');
  await turn(false);
  expect(isOn()).toBe(stays);
  expect(phone.toasts).toEqual([t(`settings.onlinePayments${stays ? 'Failed' : 'DoneOff'}`)]);
});

test('an owner in the US can stop passing the card fee on instead, or first says how clients pay', async () => {
  await phone.business({ country: 'US', bank_account: '' });
  await turn(false);
  expect(phone.asked()).toEqual([t('howToPay.cardOffTitle'), t('settings.absorbFeesAllTitle')]);
  await turn(false);
  phone.ask.mockResolvedValueOnce(1);
  await turn(false);
  expect(phone.toasts).toEqual([t('howToPay.alreadyAbsorbing'), t('howToPay.needDetails')]);

  phone.edit({ payment_instructions: { zelle: { on: true, to: 'olive@field.example' } } });
  phone.ask.mockResolvedValueOnce(1);
  await turn(false);
  expect(phone.ask).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: t('howToPay.onlineOffBodyUs') }),
  );
  expect(await row()).toMatchObject({ online_payments_disabled: true, default_pass_fees: false });
});

test('the office can’t change it', async () => {
  await phone.signIn('office');
  await turn(false);
  expect(phone.toasts).toEqual([t('settings.onlinePaymentsOwnerOnly')]);
});
