import { inEveryLanguage, t } from '@/i18n/messages';
import type { MileageTrip } from '@/utils/mileage/records';

// Trips keep whole addresses. On a card they must fit into a line.

const NAME_MAX = 16;
const ADDRESS_MAX = 24;

/** The country at the end of an address. "South Australia" is captured and put back, as it is a state. */
const COUNTRY = /(\b(?:south|western) australia$)|,?\s*\b(?:australia|usa|united states(?: of america)?)$/i;
const STATE_WITH_POSTCODE = /,?\s*\b(?:[A-Z]{2}|QLD|NSW|VIC|TAS|ACT)\s+\d{4,5}(?:-\d{4})?$/;
const POSTCODE = /,?\s*\b\d{4,5}$/;

const STREET_WORDS = new Map([
  ['street', 'St'],
  ['road', 'Rd'],
  ['avenue', 'Ave'],
  ['drive', 'Dr'],
  ['court', 'Ct'],
  ['place', 'Pl'],
  ['crescent', 'Cres'],
  ['boulevard', 'Blvd'],
  ['parade', 'Pde'],
  ['lane', 'Ln'],
  ['terrace', 'Tce'],
  ['highway', 'Hwy'],
  ['circuit', 'Cct'],
  ['esplanade', 'Esp'],
  ['close', 'Cl'],
  ['parkway', 'Pkwy'],
  ['square', 'Sq'],
  ['promenade', 'Prom'],
  ['entrance', 'Ent'],
]);

/** "12 Smith St, Brisbane" of "12 Smith Street, Brisbane QLD 4000, Australia" */
export function shortAddress(text: string): string {
  const whole = text.replace(/\s+/g, ' ').trim();
  const local = [STATE_WITH_POSTCODE, POSTCODE, /,$/].reduce(
    (address, ending) => address.replace(ending, '').trimEnd(),
    whole.replace(COUNTRY, '$1').trimEnd(),
  );
  // Keeps a label that is only a postcode, such as "4000".
  const [street = '', ...others] = (local || whole).split(',');
  const shortStreet = street.replace(
    /[\p{L}\p{N}]+/gu,
    (word) => STREET_WORDS.get(word.toLowerCase()) ?? word,
  );
  return [shortStreet, ...others].join(',');
}

interface TripEnd {
  name: string;
  /** Shortened, or empty */
  address: string;
}

/** Splits a trip's `from_label` or `to_label`, by its kind. */
export function tripEnd(kind: string | null | undefined, label: string | null | undefined): TripEnd {
  const text = label?.trim() ?? '';
  if (kind === 'start' || kind === 'home' || kind === 'end') {
    const isAddress = !inEveryLanguage('mileage.startLocation').includes(text);
    return { name: t('mileage.homeShort'), address: isAddress ? shortAddress(text) : '' };
  }
  if (kind !== 'job' && /^\d/.test(text)) {
    const address = shortAddress(text);
    return { name: address.split(',')[0]!, address };
  }
  const comma = text.indexOf(', ');
  const rest = text.slice(comma + 2);
  const hasAddress = kind === 'job' ? comma !== -1 : comma > 0 && /\d/.test(rest);
  return hasAddress
    ? { name: text.slice(0, comma).trim(), address: shortAddress(rest) }
    : { name: text, address: '' };
}

function clip(text: string, max: number): string {
  const whole = text.trim();
  return whole.length <= max ? whole : `${whole.slice(0, Math.max(1, max - 1)).trimEnd()}…`;
}

/** `title` is like "Home → Hugo Hill". `addresses` is null if neither end has an address. */
export function tripLines(trip: Pick<MileageTrip, 'from_kind' | 'from_label' | 'to_kind' | 'to_label'>): {
  title: string;
  addresses: string | null;
} {
  const from = tripEnd(trip.from_kind, trip.from_label);
  const to = tripEnd(trip.to_kind, trip.to_label);
  const address = (end: TripEnd) => clip(end.address, ADDRESS_MAX) || '·';
  return {
    title: t('mileage.fromTo', { from: clip(from.name, NAME_MAX), to: clip(to.name, NAME_MAX) }),
    addresses:
      from.address || to.address ? t('mileage.fromTo', { from: address(from), to: address(to) }) : null,
  };
}
