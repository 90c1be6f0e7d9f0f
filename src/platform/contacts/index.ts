import { openSystemSheet } from '../layers';
import type { Contact, Contacts } from './types';

/** Not imported at the start: in a build without the package, that would end the app. */
const load = () => import('expo-contacts');

export const contacts: Contacts = {
  isPresent: true,
  readPermission: async () => (await load()).getPermissionsAsync(),
  askPermission: async () => (await load()).requestPermissionsAsync(),
  async pick() {
    const { Contact, ContactField: Field, getPermissionsAsync } = await load();
    if ((await getPermissionsAsync()).accessPrivileges === 'limited') return pickFromAll();
    const picked = await openSystemSheet(() => Contact.presentPicker());
    if (!picked) return null;
    // Leaves out the note, for which iOS needs an extra entitlement.
    const details = await picked.getDetails([
      Field.FULL_NAME,
      Field.GIVEN_NAME,
      Field.MIDDLE_NAME,
      Field.FAMILY_NAME,
      Field.PHONES,
      Field.EMAILS,
      Field.ADDRESSES,
    ]);
    return {
      displayName: details.fullName,
      firstName: details.givenName,
      middleName: details.middleName,
      lastName: details.familyName,
      // If the package doesn't know a label of iOS, it returns the label as "_$!<Name>!$_".
      phones: details.phones.map(({ label, number }) => ({
        label: label?.replace(/^_\$!<|>!\$_$/g, ''),
        number,
      })),
      emails: details.emails.flatMap(({ address }) => address ?? []),
      addresses: details.addresses.map(({ street, city, state, region, postcode, country }) => ({
        street,
        city,
        region: state || region,
        postalCode: postcode,
        country,
      })),
    };
  },
};

/**
 * For an iPhone that shares only some contacts. This older picker returns the whole contact. The newer one lets the app
 * read only shared contacts.
 */
async function pickFromAll(): Promise<Contact | null> {
  const { presentContactPickerAsync } = await import('expo-contacts/legacy');
  const picked = await openSystemSheet(() => presentContactPickerAsync());
  if (!picked) return null;
  const { firstName, middleName, lastName, company, phoneNumbers = [], emails = [], addresses = [] } = picked;
  return {
    displayName: firstName || lastName ? null : company,
    firstName,
    middleName,
    lastName,
    phones: phoneNumbers.map(({ label, number }) => ({ label, number })),
    emails: emails.flatMap(({ email }) => email ?? []),
    addresses: addresses.map(({ street, city, region, postalCode, country }) => ({
      street,
      city,
      region,
      postalCode,
      country,
    })),
  };
}
