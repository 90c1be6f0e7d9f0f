import type { VisitPattern } from './wire.ts';
import { isSameAddress, partsOf } from './addresses.ts';
import type { KnownClient } from './matching/knownClients.ts';
import { areSimilar, nameWords } from './matching/names.ts';
import { phoneKey, shownAddress, type ClientRecord } from './records.ts';
import type { Texts } from './texts.ts';
import { distinct, plain, wordsOf } from './words.ts';

/** As many as the client form holds. */
const MOST_PHONES = 4;

/** What `confirm_import` writes to a client, new or existing. */
export interface Additions extends VisitPattern {
  phones: string[];
  email: string | null;
  address_text: string | null;
  lat: number | null;
  lng: number | null;
  note: string | null;
}

/** The fullest: "Zed Young" before "Z Young". */
export function bestName(records: ClientRecord[]): string {
  const fullness = (name: string) => wordsOf(name).filter((word) => word.length > 1).length;
  const named = records.filter(({ name, address }) => name !== address);
  return (named.toSorted((a, b) => fullness(b.name) - fullness(a.name))[0] ?? records[0]!).name;
}

export const bestPlaced = (records: ClientRecord[]): ClientRecord | undefined =>
  records.find(({ place }) => place) ?? records.find(({ address }) => address);

/** What the records add to `client`, or to a new one. Whatever has no column left goes into the note. */
export function additionsOf(records: ClientRecord[], texts: Texts, client?: KnownClient): Additions {
  const { phone: knownPhones = [], email: knownEmails = [] } = client?.traits ?? {};
  const phones = distinct(
    records.flatMap((record) => record.phones),
    phoneKey,
  ).filter((phone) => !knownPhones.includes(phoneKey(phone)));
  const emails = distinct(records.flatMap((record) => record.emails)).filter(
    (email) => !knownEmails.includes(email),
  );
  const room = Math.max(0, MOST_PHONES - knownPhones.length);
  const email = knownEmails.length ? null : (emails[0] ?? null);
  const placed = client?.shown.address_text?.trim() ? undefined : bestPlaced(records);

  const notes = [
    ...records.flatMap((record) => record.notes),
    ...otherNames(records, client?.shown.name ?? bestName(records)).map(
      (name) => `${texts.alsoKnownAs} ${name}`,
    ),
    ...otherAddresses(records, placed, client).map((address) => `${texts.alsoAt} ${address}`),
    ...phones.slice(room),
    ...emails.filter((other) => other !== email),
  ].filter((note) => !` ${plain(client?.notes ?? '')} `.includes(` ${plain(note)} `));

  return {
    phones: phones.slice(0, room),
    email,
    address_text: placed ? shownAddress(placed) : null,
    lat: placed?.place?.lat ?? null,
    lng: placed?.place?.lng ?? null,
    note: distinct(notes, plain).join('; ') || null,
    weekday: records.find(({ weekday }) => weekday !== null)?.weekday ?? null,
    frequency_days: records.find(({ frequency_days }) => frequency_days)?.frequency_days ?? null,
  };
}

function otherNames(records: ClientRecord[], kept: string): string[] {
  const words = nameWords(kept);
  const isOther = (name: string) => name !== kept && !areSimilar(nameWords(name), words);
  return records.filter(({ name, address }) => name !== address && isOther(name)).map(({ name }) => name);
}

function otherAddresses(records: ClientRecord[], placed?: ClientRecord, client?: KnownClient): string[] {
  const kept = [...(client?.traits.address ?? []), ...(placed ? [partsOf(shownAddress(placed))] : [])];
  const isOther = (address: string) =>
    address && !kept.some((parts) => isSameAddress(parts, partsOf(address)));
  return records.map(shownAddress).filter(isOther);
}
