// Streets as bank lines and clients' addresses name them.

/** Never read as the beginning of a street's name. */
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

interface StreetKey {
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

/** The line in capitals, with "UNIT 3 45 MOUNT RIDGE" written as "3/45 MOUNT RIDGE". */
export const lineForAddressTest = (description: string): string =>
  plainAddress(description).replace(UNIT_BEFORE_HOUSE, '$1/$2 ');

/** Returns a test for texts from `lineForAddressTest`. A text without a unit fits all units of the house. */
export function addressTest(address: string): (line: string) => boolean {
  const key = streetKey(address);
  if (!key) return () => false;
  const place = `${key.number} ${key.name}`;
  const house = new RegExp(`(?:^| )(?:(\\d+[A-Z]?) ?/ ?)?${place}(?: |$)`);
  return (line) => {
    // A quick check first: thousands of expressions would take seconds.
    if (!line.includes(place)) return false;
    const [found, unit] = house.exec(line) ?? [];
    return found !== undefined && (!unit || !key.unit || unit === key.unit);
  };
}
