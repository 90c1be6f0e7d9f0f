export interface Contact {
  displayName?: string | null;
  firstName?: string | null;
  middleName?: string | null;
  lastName?: string | null;
  /** A label is a word such as "mobile". */
  phones: { label?: string; number?: string }[];
  emails: string[];
  addresses: { street?: string; city?: string; region?: string; postalCode?: string; country?: string }[];
}

interface ContactsPermission {
  granted: boolean;
  canAskAgain: boolean;
}

export interface Contacts {
  /** False in browsers, where each call fails. */
  isPresent: boolean;
  readPermission(): Promise<ContactsPermission>;
  askPermission(): Promise<ContactsPermission>;
  /** Opens the system's picker. Null when the user leaves it. */
  pick(): Promise<Contact | null>;
}
