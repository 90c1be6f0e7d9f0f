import { afterEach, expect, test, vi } from 'vitest';
import { contacts } from '@/platform/contacts';
import type { Contact } from '@/platform/contacts/types';
import { importContact, valuesOfContact } from './contactImport';

vi.mock('@/platform/idle', () => ({ whenIdle: async () => {} }));
afterEach(() => void vi.restoreAllMocks());

const aContact = (fields: Partial<Contact>): Contact => ({
  phones: [],
  emails: [],
  addresses: [],
  ...fields,
});

test('a contact gives four numbers at most, with the mobile as the default', () => {
  const labels = ['fax', 'home', 'Mobile', 'work', 'pager', 'mobile'];
  const phones = labels.map((label, i) => ({ label, number: i ? `(02) ${i}` : 'none' }));
  expect(valuesOfContact(aContact({ phones })).phones).toMatchObject([
    { label: 'Personal', phone: '021', is_default: false },
    { label: 'Personal', phone: '022', is_default: true },
    { label: 'Work', phone: '023', is_default: false },
    { label: 'Other', phone: '024', is_default: false },
  ]);
});

test.each(['(512) 555-1234 ext. 12', '512-555-1234,12', 'Tel. 512 555 1234 x12'])(
  'the extension of "%s" is no part of the number',
  (number) => {
    const { phones } = valuesOfContact(aContact({ phones: [{ number }] }));
    expect(phones).toMatchObject([{ phone: '5125551234' }]);
  },
);

test('what a contact lacks is left alone, and its address has no position', () => {
  expect(
    valuesOfContact(aContact({ displayName: ' ', phones: [{ number: 'n/a' }], addresses: [{}] })),
  ).toEqual({});
  const addresses = [
    { street: 'Rose Cottage\n5 Oak Rd\n', city: ' ', region: 'NSW' },
    { street: 'Elsewhere' },
  ];
  expect(valuesOfContact(aContact({ firstName: 'Ada', lastName: 'Moss', addresses }))).toEqual({
    name: 'Ada Moss',
    address: 'Rose Cottage, 5 Oak Rd, NSW',
    lat: null,
    lng: null,
  });
});

const YES = { granted: true, canAskAgain: true };
const NOT_NOW = { granted: false, canAskAgain: true };
const NEVER = { granted: false, canAskAgain: false };
const errorKey = 'clientForm.contactsPermissionDenied';

test.each([
  ['allowed when asked', NOT_NOW, YES, { values: { name: 'Ada' } }],
  ['refused this time', NOT_NOW, NOT_NOW, { errorKey, needsSettings: false }],
  ['refused for good', NOT_NOW, NEVER, { errorKey, needsSettings: true }],
  ['not asked again', NEVER, YES, { errorKey, needsSettings: true }],
])('the permission: %s', async (_case, known, answer, outcome) => {
  vi.spyOn(contacts, 'readPermission').mockResolvedValue(known);
  vi.spyOn(contacts, 'askPermission').mockResolvedValue(answer);
  vi.spyOn(contacts, 'pick').mockResolvedValue(aContact({ displayName: 'Ada' }));
  expect(await importContact()).toEqual(outcome);
});

test('a browser says that it has no contacts', async () => {
  expect(await importContact()).toEqual({ errorKey: 'clientForm.contactsPickerFailed' });
});
