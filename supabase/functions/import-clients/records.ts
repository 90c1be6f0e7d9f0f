import type { VisitPattern } from './wire.ts';

/** What one row or paragraph of a source says of a client. */
export interface Entry extends VisitPattern {
  name: string;
  address: string;
  /** Digits and "+" only. */
  phones: string[];
  /** Phones of the client's tenants. They come last, as texts go to the first number. */
  tenantPhones?: string[];
  emails: string[];
  notes: string[];
  /** The frequency as the source writes it. It becomes a note, as the app has no choice such as "every 10 days". */
  howOften?: string;
}

export interface Place {
  /** Null where the map's wording would lose something, such as the unit. */
  formatted: string | null;
  lat: number;
  lng: number;
}

export interface ClientRecord extends Entry {
  /** Its place in the import, from "1" on. */
  id: string;
  source: string;
  /** Null when the map doesn't know the address; missing until the map has answered. */
  place?: Place | null;
}

export const emptyEntry = (): Entry => ({
  name: '',
  address: '',
  phones: [],
  emails: [],
  notes: [],
  weekday: null,
  frequency_days: null,
});

export const hasContactOrAddress = ({ address, phones, emails }: Entry): boolean =>
  Boolean(address || phones.length || emails.length);

export const shownAddress = ({ place, address }: ClientRecord): string => place?.formatted ?? address;

/**
 * For most phone numbers, the key is the same with and without the country's code. The database's `private.phone_key`
 * has the same rule.
 */
export const phoneKey = (phone: string): string => phone.replace(/\D/g, '').slice(-9);
