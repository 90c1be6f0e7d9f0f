import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import { setCachedRole } from '@/core/identity';
import { t } from '@/i18n/messages';
import { getCachedMessageTemplates } from '@/messaging/templates/store';
import * as wordings from '@/messaging/templates/templateData';
import { settingsStore } from '../screen/store';
import { saveInvoiceDelivery, saveMessageTemplate, saveQuoteTerms, saveQuoteValidDays } from './saveDefaults';

const backend = freshBackend();
const phone = ownerSettings(backend);
const { owner } = people;
const stored = async () =>
  (await backend.regions.AU.db.query('select * from profiles where id = $1', [owner.id])).rows[0];

beforeEach(async () => {
  setCachedRole('admin');
  await phone.business({ message_templates: null, default_invoice_delivery: null });
});

test('a wording saved elsewhere since the settings were opened stays', async () => {
  await wordings.saveMessageTemplate(owner.id, 'eta_now', 'On my way!');
  expect(await saveMessageTemplate('day_before', 'See you tomorrow')).toBeNull();
  const both = { eta_now: 'On my way!', day_before: 'See you tomorrow' };
  expect((await stored()).message_templates).toEqual(both);
  expect([settingsStore().get().templates, getCachedMessageTemplates()]).toEqual([both, both]);

  await saveMessageTemplate('eta_now', null);
  await saveMessageTemplate('day_before', null);
  expect((await stored()).message_templates).toBeNull();
});

test('each default is stored, and shown, at once', async () => {
  expect(await saveInvoiceDelivery('sms')).toBeNull();
  expect(await saveQuoteValidDays(14)).toBeNull();
  expect(await stored()).toMatchObject({ default_invoice_delivery: 'sms', default_quote_valid_days: 14 });
  expect(settingsStore().get()).toMatchObject({ invoiceDelivery: 'sms', quoteValidDays: 14 });
  expect(await saveQuoteTerms('Pay on the day', true)).toBe(t('phase4.termsUnavailable'));
});

const PATCH = { method: 'PATCH', path: '/rest/v1/profiles' };
const NO_ROW = { status: 406, body: { code: 'PGRST116', message: 'Cannot coerce the result' } };

test('a failure is told, and changes nothing', async () => {
  backend.faults.next(PATCH, 'cut');
  expect(await saveInvoiceDelivery('email')).toBe(t('common.dbErrNoConnection'));
  backend.faults.next(PATCH, NO_ROW);
  expect(await saveInvoiceDelivery('email')).toBe(t('settings.invoiceDeliverySaveFailed'));
  backend.faults.next(PATCH, 'cut');
  expect(await saveMessageTemplate('day_before', 'Tomorrow!')).toBe(t('messageTemplates.saveFailed'));
  expect(settingsStore().get()).toMatchObject({ invoiceDelivery: null, templates: {} });
});

test('a default whose saving was never confirmed shows as it is stored', async () => {
  backend.faults.next(PATCH, 'lost-answer');
  expect(await saveInvoiceDelivery('email')).toBe(t('common.dbErrNoConnection'));
  await expect.poll(() => settingsStore().get().invoiceDelivery).toBe('email');
});

test('only the owner saves them', async () => {
  setCachedRole('office');
  expect(await saveQuoteValidDays(7)).toBe(t('settings.adminOnlyBody'));
  expect(await saveMessageTemplate('day_before', 'Tomorrow!')).toBe(t('messageTemplates.ownerOnly'));
  expect(backend.faults.requests(PATCH)).toEqual([]);
});
