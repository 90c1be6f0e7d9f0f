import 'fake-indexeddb/auto';
import { beforeAll, expect, test } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { setBusiness } from '../../tests/support/cards.ts';
import { callFunction } from '../../tests/support/functions.ts';
import { fetchServerSmsStatus } from './serverSms';
import { adoptSharedSmsNumber, saveSmsSettings } from './serverSmsSetup';

const backend = freshBackend();
beforeAll(() => signInApp(backend, 'owner'));

test('the owner turns texts on once the business has a name, and every screen learns of it', async () => {
  setCachedCountry('AU');
  await setBusiness(backend, { country: 'AU', business_name: ' ' });
  expect(await fetchServerSmsStatus()).toMatchObject({ step: 'not_started', needsBusinessName: true });
  expect(await adoptSharedSmsNumber()).toEqual({ ok: false, error: 'no_business_name' });

  await setBusiness(backend, { business_name: 'Field Mowing' });
  expect(await callFunction(backend, 'office', 'sms-sender-setup', { action: 'start' })).toEqual({
    ok: false,
    error: 'forbidden',
  });
  await adoptSharedSmsNumber();
  await saveSmsSettings({ reminders_enabled: true });
  await adoptSharedSmsNumber();
  backend.faults.reset();
  expect(await fetchServerSmsStatus()).toMatchObject({
    step: 'approved',
    sender: { phone_number: backend.regions.AU.settings.SMS_NUMBER_AU, reminders_enabled: true },
    usage: { left: 250 },
    packOffer: { credits: 250, amountCents: 2000, currency: 'aud' },
  });
  expect(backend.faults.requests({ path: /sms-sender-setup/ })).toEqual([]);
});
