import { doorKey, isSameAddress, partsOf, type AddressParts } from '../addresses.ts';
import { phoneKey } from '../records.ts';
import { distinct } from '../words.ts';
import { areSimilar, nameWords } from './names.ts';

/** What tells one client from another, in a form that can be compared. */
export interface Traits {
  name: string[];
  phone: string[];
  email: string[];
  address: AddressParts[];
}

const DETAILS = ['phone', 'address', 'email'] as const;

export interface Likeness {
  /**
   * A "hint" is a different name with a shared detail, such as a tenant at the same address, or the same name with one
   * detail that differs.
   */
  grade: 'certain' | 'likely' | 'hint' | 'none';
  name: 'sameName' | 'similarName' | 'otherName';
  shared: (typeof DETAILS)[number][];
}

type Texts = readonly (string | null | undefined)[];

export function traitsOf(name: string, phones: Texts, emails: Texts, addresses: Texts): Traits {
  const given = (texts: Texts) =>
    distinct(texts.map((text) => text?.trim().toLowerCase() ?? '')).filter(Boolean);
  return {
    name: nameWords(name),
    phone: given(phones).map(phoneKey).filter(Boolean),
    email: given(emails),
    address: given(addresses).map(partsOf).filter(doorKey),
  };
}

export function likenessOf(a: Traits, b: Traits): Likeness {
  const isShared = {
    phone: a.phone.some((phone) => b.phone.includes(phone)),
    email: a.email.some((email) => b.email.includes(email)),
    address: a.address.some((ours) => b.address.some((theirs) => isSameAddress(ours, theirs))),
  };
  const shared = DETAILS.filter((detail) => isShared[detail]);
  if (a.name.join() === b.name.join()) {
    const differing = DETAILS.filter((detail) => a[detail].length && b[detail].length).length;
    const grade = shared.length ? 'certain' : (['likely', 'hint'] as const)[differing];
    return { grade: grade ?? 'none', name: 'sameName', shared };
  }
  if (areSimilar(a.name, b.name))
    return { grade: shared.length ? 'likely' : 'none', name: 'similarName', shared };
  // A property agent's phone and e-mail address may be listed with each of their sites, which are different clients. So
  // sharing both proves less if the two clients have different addresses.
  const isElsewhere = !isShared.address && a.address.length > 0 && b.address.length > 0;
  const grade = shared.length > 1 && !isElsewhere ? 'likely' : shared.length ? 'hint' : 'none';
  return { grade, name: 'otherName', shared };
}

/** If more clients than this have the same detail, such as an agent's number, it proves nothing alone. */
const MOST_SHARING = 6;

/** Returns a function that finds the items worth comparing, so that thousands aren't compared each with each. */
export function finderOf<T extends { traits: Traits }>(all: readonly T[]): (traits: Traits) => T[] {
  const index = new Map<string, T[]>();
  for (const item of all) {
    const { single, withName } = keysOf(item.traits);
    for (const key of [...single, ...withName]) {
      if (!index.has(key)) index.set(key, []);
      index.get(key)!.push(item);
    }
  }
  const under = (key: string) => index.get(key) ?? [];
  return (traits) => {
    const { single, withName } = keysOf(traits);
    return distinct([
      ...withName.flatMap((key) => under(key).slice(0, MOST_SHARING)),
      ...single.flatMap((key) => (under(key).length > MOST_SHARING ? [] : under(key))),
    ]);
  };
}

function keysOf({ name, phone, email, address }: Traits) {
  const details = distinct([...phone, ...email, ...address.map(doorKey)]);
  const named = `name ${name.join()}`;
  return {
    single: [named, ...details],
    withName: (details.length ? details : ['']).map((key) => `${named}|${key}`),
  };
}
