import { distinctiveNameTokens, NAME_NOISE_WORDS } from './clientNames.ts';
import { normalizePayer } from './payerText.ts';
import { payerKey } from './payerKeys.ts';
import type { ClientIdentity } from './types.ts';

// Whether a bank line names, phones or addresses a client.

type Description = string | null | undefined;

/** "J SAMPLESSON" is Jane Samplesson, and "F SAMPLESSON" one of "Finn & Jane Samplesson". */
export function namesClient(description: Description, name: string): boolean {
  const key = payerKey(description);
  const words = new Set(key.split(' '));
  const plainName = normalizePayer(name);
  const tokens = distinctiveNameTokens(name);
  const last = tokens.at(-1);
  if (!last) return plainName.length >= 4 && key.includes(plainName);
  if (tokens.length === 1) {
    const isInitial = (word: string) => /^[A-Z]{1,2}$/.test(word) && !NAME_NOISE_WORDS.has(word);
    return (
      words.has(last) &&
      plainName
        .split(' ')
        .filter(isInitial)
        .every((word) => words.has(word))
    );
  }
  if (tokens.every((word) => words.has(word))) return true;
  const people = plainName
    .split(/ & | AND /)
    .map(distinctiveNameTokens)
    .filter((part) => part.length);
  return people.some((person) => {
    const [first = ''] = person;
    const surname = person.length > 1 ? person.at(-1) : last;
    return words.has(surname ?? last) && (words.has(first) || words.has(first.charAt(0)));
  });
}

/** Without the country's code: "+61 412 345 678" is "0412345678". */
function plainPhone(text: string): string {
  const digits = text.replace(/\D/g, '');
  if (digits.length !== 11) return digits;
  if (digits.startsWith('61')) return `0${digits.slice(2)}`;
  return digits.startsWith('1') ? digits.slice(1) : digits;
}

export function matchesPhone(description: Description, phones: string[] | undefined): boolean {
  if (!phones?.length) return false;
  const found = ((description ?? '').match(/\+?\d[\d\s()-]*\d/g) ?? [])
    .map(plainPhone)
    .filter((number) => number.length >= 8);
  // Local calls leave the area code out.
  const isSame = (number: string, phone: string) =>
    number === phone || (number.length === 8 && phone.length === 10 && phone.endsWith(number));
  return phones.map(plainPhone).some((phone) => found.some((number) => isSame(number, phone)));
}

/** Can't begin a street's name. */
const STREET_NOISE_WORDS = new Set(
  'THE AND OLD NEW NORTH SOUTH EAST WEST UNIT LOT SHOP LEVEL JAN JANUARY FEB FEBRUARY MAR MARCH APR APRIL MAY JUN JUNE JUL JULY AUG AUGUST SEP SEPT SEPTEMBER OCT OCTOBER NOV NOVEMBER DEC DECEMBER AUSTRALIA QLD NSW VIC TAS ACT'.split(
    ' ',
  ),
);
/** Say little without the next word, as in "Mount Ridge". */
const STREET_PREFIX_WORDS = new Set(
  'MOUNT MT SAINT UPPER LOWER LAKE PORT GLEN LITTLE GREAT GRAND ROYAL HIGH MAIN PARK CHURCH STATION RIVER BEACH OCEAN'.split(
    ' ',
  ),
);
const STREET_TYPE_WORDS = new Set(
  'STREET ROAD AVENUE AVE PARADE PDE DRIVE COURT PLACE CRESCENT CRES LANE HIGHWAY HWY BOULEVARD BLVD TERRACE TCE WAY CLOSE CIRCUIT CCT ESPLANADE ESP GROVE PARKWAY SQUARE TRAIL LOOP RISE VIEW WALK ROW MEWS TRACK BEND CIRCLE VISTA OUTLOOK PROMENADE'.split(
    ' ',
  ),
);

export interface StreetKey {
  unit: string | null;
  number: string;
  /** One word, or two such as "MOUNT RIDGE". */
  name: string;
}

const UNIT_WORD = '(?:UNIT|U|APT|SHOP|LOT)';
const HOUSE = '\\d{1,3}[A-Z]?';
const STREET = new RegExp(
  `(?:^| )(?:${UNIT_WORD} ?(\\d+[A-Z]?)[ /]+)?(?:(${HOUSE}) ?/ ?)?(${HOUSE}) ([A-Z]{3,})(?: ([A-Z]{3,}))?\\b`,
);
const UNIT_BEFORE_HOUSE = new RegExp(`\\b${UNIT_WORD} ?(\\d+[A-Z]?) (${HOUSE}) `, 'g');

const plainAddress = (text: string) =>
  text
    .toUpperCase()
    .replace(/[^A-Z0-9/]+/g, ' ')
    .trim();

export function streetKey(address: string): StreetKey | null {
  const [, unit, slashUnit, number, first, second] = STREET.exec(plainAddress(address)) ?? [];
  if (!number || !first || STREET_NOISE_WORDS.has(first)) return null;
  const takesSecond =
    second &&
    STREET_PREFIX_WORDS.has(first) &&
    !STREET_NOISE_WORDS.has(second) &&
    !STREET_TYPE_WORDS.has(second);
  return { unit: unit ?? slashUnit ?? null, number, name: takesSecond ? `${first} ${second}` : first };
}

export function matchesAddress(description: Description, addresses: string[] | undefined): boolean {
  if (!addresses?.length) return false;
  const line = plainAddress(description ?? '').replace(UNIT_BEFORE_HOUSE, '$1/$2 ');
  return addresses.some((address) => {
    const key = streetKey(address);
    if (!key) return false;
    const found = new RegExp(`(?:^| )(?:(\\d+[A-Z]?) ?/ ?)?${key.number} ${key.name}(?: |$)`).exec(line);
    return found !== null && (!found[1] || !key.unit || found[1] === key.unit);
  });
}

/** By any of its names. A billing name of common words alone says nothing. */
export const namesAny = (
  description: Description,
  { clientName, billingNames = [] }: ClientIdentity,
): boolean =>
  [clientName, ...billingNames.filter((name) => distinctiveNameTokens(name).length)].some((name) =>
    namesClient(description, name),
  );

export const identifiesClient = (description: Description, client: ClientIdentity): boolean =>
  namesAny(description, client) ||
  matchesPhone(description, client.phones) ||
  matchesAddress(description, client.addresses);
