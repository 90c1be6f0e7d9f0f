import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { aNotifyVisit } from '../../../../tests/support/notify.ts';
import { deliveryOf } from './delivery';

test('who has no address is named, also when a namesake has unsubscribed', () => {
  const clients = [
    { ...aNotifyVisit({ name: 'Chris', isUnsubscribed: true }), nextVisit: null },
    { ...aNotifyVisit({ name: 'Chris', email: null }), nextVisit: null },
  ];
  const { unsubscribed, missing } = deliveryOf(
    {
      clientsMode: true,
      visits: [],
      clients,
      kind: 'own',
      choice: 'now',
      picked: { day: '', time: '' },
      channel: 'email',
      serverTemplate: null,
      smsStatus: null,
    },
    Temporal.Now.zonedDateTimeISO('Australia/Sydney'),
  );
  expect([unsubscribed, missing]).toEqual([[clients[0]], ['Chris']]);
});
