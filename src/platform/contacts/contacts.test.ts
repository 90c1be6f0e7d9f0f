import { beforeEach, expect, test, vi } from 'vitest';
import { contacts } from './index.ts';

const { user, ada } = vi.hoisted(() => ({
  user: { shares: 'all' },
  ada: {
    id: '1',
    firstName: 'Ada',
    lastName: 'Bell',
    phoneNumbers: [{ id: '2', label: 'mobile', number: '0400 000 000' }],
    emails: [{ id: '3', label: 'home', email: 'ada@clients.example' }],
  },
}));

vi.mock('expo-contacts', () => ({
  ContactField: {},
  getPermissionsAsync: async () => ({ granted: true, accessPrivileges: user.shares }),
  Contact: {
    presentPicker: async () => ({
      async getDetails() {
        if (user.shares === 'limited') throw new Error('Contact not found');
        const { firstName: givenName, lastName: familyName } = ada;
        return { givenName, familyName, phones: ada.phoneNumbers, emails: [], addresses: [] };
      },
    }),
  },
}));
vi.mock('expo-contacts/legacy', () => ({ presentContactPickerAsync: async () => ada }));

beforeEach(() => void (user.shares = 'all'));

test('a contact is read with its phones', async () => {
  const phones = [{ label: 'mobile', number: '0400 000 000' }];
  expect(await contacts.pick()).toMatchObject({ firstName: 'Ada', lastName: 'Bell', phones });
});

test('so is one that an iPhone doesn’t share with the app', async () => {
  user.shares = 'limited';
  expect(await contacts.pick()).toEqual({
    firstName: 'Ada',
    lastName: 'Bell',
    phones: [{ label: 'mobile', number: '0400 000 000' }],
    emails: ['ada@clients.example'],
    addresses: [],
    displayName: null,
  });
});
