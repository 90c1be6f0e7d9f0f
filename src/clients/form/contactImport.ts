import { logger } from '@/core/logging/logger';
import { messageOf, pause } from '@/core/net';
import type { TextKey } from '@/i18n/messages';
import { contacts } from '@/platform/contacts';
import type { Contact } from '@/platform/contacts/types';
import { whenIdle } from '@/platform/idle';
import type { ClientPhone } from '../types';
import { cleanPhone, makeEmptyPhone, MOST_PHONES, withDefault } from './contactText';
import type { ClientValues } from './values';

export interface ContactImport {
  /** What the form takes from the chosen contact. */
  values?: Partial<ClientValues>;
  errorKey?: TextKey;
  /** The phone won't ask for the permission again. */
  needsSettings?: boolean;
}

const LABELS = new Map([
  ['mobile', 'Personal'],
  ['home', 'Personal'],
  ['work', 'Work'],
]);

/** Lets the user choose one of the phone's contacts. Never throws. */
export async function importContact(): Promise<ContactImport> {
  logger.logEvent('contacts_import_start');
  let stage = 'permission';
  try {
    const known = await contacts.readPermission();
    const { granted, canAskAgain } =
      known.granted || !known.canAskAgain ? known : await contacts.askPermission();
    if (!granted) {
      logger.logEvent('contacts_import_denied', { can_ask_again: canAskAgain });
      return { errorKey: 'clientForm.contactsPermissionDenied', needsSettings: !canAskAgain };
    }
    stage = 'picker';
    // The picker doesn't open while the system's permission dialog is still closing.
    await whenIdle();
    await pause(100);
    const contact = await contacts.pick();
    return contact ? { values: valuesOfContact(contact) } : {};
  } catch (failure) {
    logger.logEvent('contacts_import_fail', { stage, reason: messageOf(failure).slice(0, 120) });
    return { errorKey: 'clientForm.contactsPickerFailed' };
  }
}

/** Leaves out fields that the contact lacks. */
export function valuesOfContact(contact: Contact): Partial<ClientValues> {
  const {
    displayName,
    firstName,
    middleName,
    lastName,
    emails: [email],
    addresses: [postal],
  } = contact;
  const name = displayName?.trim() || joined([firstName, middleName, lastName], ' ');
  const phones = phonesOf(contact);
  // iPhones keep "Rose Cottage" and "Mill Lane" in two lines, and our cards show only one.
  const lines = postal?.street?.split('\n') ?? [];
  const address = joined([...lines, postal?.city, postal?.region, postal?.postalCode, postal?.country], ', ');
  return {
    ...(name && { name }),
    ...(phones.length > 0 && { phones }),
    ...(email && { email }),
    // The form's position belongs to the old address.
    ...(address && { address, lat: null, lng: null }),
  };
}

const joined = (parts: (string | null | undefined)[], between: string): string =>
  parts.flatMap((part) => part?.trim() || []).join(between);

function phonesOf({ phones }: Contact): ClientPhone[] {
  const entries = phones.map(({ label = '', number = '' }) => ({
    ...makeEmptyPhone(label.toLowerCase() === 'mobile'),
    label: LABELS.get(label.toLowerCase()) ?? 'Other',
    phone: cleanPhone(number),
  }));
  return withDefault(entries.filter(({ phone }) => phone).slice(0, MOST_PHONES));
}
