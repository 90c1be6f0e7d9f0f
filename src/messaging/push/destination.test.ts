import { expect, test } from 'vitest';
import { destinationOf } from './destination';

const SITE = 'https://site.example';
const SUPPORT = `${SITE}/admin/support`;
const ID = 'ABCDEF01-2345-6789-abcd-ef0123456789';
const PAID = { type: 'bank_feed_paid', screen: 'JobHistory', params: { focus: 'line' } };
const TO_LINE = { to: 'screen', name: 'JobHistory', params: { focus: 'line' } };

test.each([
  [{ type: 'head_home', screen: 'Home' }, { to: 'headHome' }],
  [{ type: 'support_reply' }, { to: 'supportThread' }],
  [{ screen: 'WhatsNew' }, { to: 'whatsNew' }],
  [
    { type: 'sms_reply', params: { clientId: ID } },
    { to: 'clientMessages', clientId: ID },
  ],
  [{ type: 'sms_reply', params: { clientId: '7' }, screen: 'Home' }, null],
  [{ screen: 'OperatorHome' }, { to: 'screen', name: 'OperatorHome' }],
  [
    { screen: 'Home', params: { filterDate: { a: 1 } } },
    { to: 'screen', name: 'Home' },
  ],
  [{ screen: 'ClientDetails' }, null],
  [{ screen: ['Home'] }, null],
  [undefined, null],
])('a tap on %j', (data, expected) => {
  expect(destinationOf({ action: 'default', data }, SITE)).toEqual(expected);
});

test.each([
  ['undo', 'x'.repeat(90), { ...TO_LINE, params: { tab: 'payments', focus: `undo:${'x'.repeat(90)}` } }],
  ['undo', 'x'.repeat(91), TO_LINE],
  ['undo', '', TO_LINE],
  ['default', 'x', TO_LINE],
])('a matched bank payment: %s of "%s"', (action, txnId, expected) => {
  expect(destinationOf({ action, data: { ...PAID, txnId } }, SITE)).toEqual(expected);
});

test.each([
  [`${SUPPORT}?c=UK:${ID}`, true],
  [`${SUPPORT}?c=UK:${ID}&next=elsewhere`, false],
  [`${SUPPORT}?c=NZ:${ID}`, false],
  [`https://evil.example/admin/support?c=UK:${ID}`, false],
  [undefined, false],
])('a notice for our support staff may open %s: %s', (url, isFollowed) => {
  const tap = { action: 'default', data: { type: 'support_admin', url } };
  expect(destinationOf(tap, SITE)).toEqual({ to: 'page', url: isFollowed ? url : SUPPORT });
});
