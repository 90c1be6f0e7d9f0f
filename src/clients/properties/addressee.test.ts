/*
 * Checks how a property's billing and contacts override those of its client. One helper runs all
 * the lookups for a given billing, and each case names only what differs from the plain client, so
 * an unexpected side effect on another result fails as well.
 */
import { expect, test } from 'vitest';
import {
  addresseeDelivery,
  addresseeEmail,
  addresseeName,
  addresseePhone,
  clientCcAllowed,
  commonPropertyId,
  hasPropertyBilling,
  propertyAllowsAutopay,
  propertyInvoiceEmailForApp,
  propertyPassFees,
  propertyPhoneForApp,
  receiptRecipient,
  type BillingColumns,
} from './addressee';
import { prefillPropertyContacts } from './contacts';

const HAL = {
  name: 'Hal',
  invoice_name: '',
  email: 'hal@a.example',
  phone: '0411',
  invoice_delivery: 'sms',
} as const;

/**
 * The client's fee setting is passed as true, so a false can only come from the property. The
 * receipt gets no address of its own and falls through to the addressee's.
 */
const addressee = (billing: Partial<BillingColumns> | null) => ({
  name: addresseeName(HAL, billing),
  email: addresseeEmail(HAL, billing),
  appEmail: propertyInvoiceEmailForApp(HAL, billing),
  receipt: receiptRecipient(null, '', HAL, billing),
  phone: addresseePhone(HAL, billing),
  appPhone: propertyPhoneForApp(HAL, billing),
  delivery: addresseeDelivery(HAL, billing),
  passFees: propertyPassFees(true, billing),
  autopay: propertyAllowsAutopay(billing),
  cc: clientCcAllowed(HAL, billing),
  isOwn: hasPropertyBilling(billing),
});

const AS_HAL = {
  name: 'Hal',
  email: HAL.email,
  appEmail: HAL.email,
  receipt: HAL.email,
  phone: '0411',
  appPhone: '0411',
  delivery: 'sms',
  passFees: true,
  autopay: true,
  cc: true,
  isOwn: false,
};
const AGENT = 'agent@b.example';
const entry = (phone: string, is_default = false) => ({ label: null, phone, is_default });

// With a blank default phone, the blank entry is dropped and '3' is used though it isn't marked.
// Emptied lists give null to the app lookups alone; `phone` still falls back to '0411'. The
// client's own e-mail counts as own billing, yet the CC stays allowed because both addresses are
// equal.
test.each<[string, Partial<BillingColumns> | null, object]>([
  ['no billing', null, {}],
  [
    'blanks and an unknown delivery',
    { billing_name: ' ', invoice_email: ' ', invoice_delivery: 'fax' as never },
    {},
  ],
  ['a name', { billing_name: 'Strata 12' }, { name: 'Strata 12', isOwn: true }],
  ['a delivery', { invoice_delivery: 'share' }, { delivery: 'share', isOwn: true }],
  ['fees absorbed', { pass_fees: false }, { passFees: false, isOwn: true }],
  ['no autopay', { autopay_enabled: false }, { autopay: false }],
  ['a default phone', { phones: [entry('1'), entry(' 2 ', true)] }, { phone: '2', appPhone: '2' }],
  ['a blank default phone', { phones: [entry(' ', true), entry('3')] }, { phone: '3', appPhone: '3' }],
  ['emptied lists', { phones: [entry(' ')], emails: [] }, { appPhone: null, appEmail: null }],
  ["the client's own e-mail", { invoice_email: HAL.email }, { isOwn: true }],
  [
    'another e-mail',
    { invoice_email: AGENT, emails: [] },
    { email: AGENT, appEmail: AGENT, receipt: AGENT, cc: false, isOwn: true },
  ],
])('a property with %s', (_case, billing, differences) => {
  expect(addressee(billing)).toEqual({ ...AS_HAL, ...differences });
});

test("the client's invoice details come before its own", () => {
  const client = { ...HAL, invoice_name: 'Cook Pty', invoice_email: AGENT };
  expect([addresseeName(client, null), addresseeEmail(client, null)]).toEqual(['Cook Pty', AGENT]);
});

// A single null breaks the match, and an empty list has no first id to share.
test.each([
  [['a', 'a'], 'a'],
  [['a', 'b'], null],
  [['a', null], null],
  [[], null],
])('jobs at %j share %s', (ids, expected) => {
  expect(commonPropertyId(ids.map((property_id) => ({ property_id })))).toBe(expected);
});

// In the first call only the last phone is sound: it is trimmed to '0422', its label 7 becomes
// null and 'yes' doesn't count as a default. In the second, the list holds no sound entry, so the
// single number is used and marked as default; the blank e-mail gives an empty list.
test("a property's contacts begin as the client's sound entries, else as its one number", () => {
  const phones = [
    '0499',
    null,
    { phone: ' ' },
    { phone: ' 0422 ', label: 7, is_default: 'yes', use_whatsapp: true },
  ];
  expect(prefillPropertyContacts({ ...HAL, phones })).toEqual({
    phones: [{ ...entry('0422'), use_whatsapp: true }],
    emails: [{ label: null, email: HAL.email, is_default: true }],
  });
  expect(prefillPropertyContacts({ phone: '0411', phones: ['0499'], email: ' ' })).toEqual({
    phones: [entry('0411', true)],
    emails: [],
  });
});
