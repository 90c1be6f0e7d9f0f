import type { Contacts } from './types';

const absent = () => Promise.reject(new Error('Browsers have no address book'));

export const contacts: Contacts = { readPermission: absent, askPermission: absent, pick: absent };
