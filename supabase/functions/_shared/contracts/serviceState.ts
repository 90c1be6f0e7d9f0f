const SERVICE_STATES = new Map([
  ['ALABAMA', 'AL'],
  ['ALASKA', 'AK'],
  ['ARIZONA', 'AZ'],
  ['ARKANSAS', 'AR'],
  ['CALIFORNIA', 'CA'],
  ['COLORADO', 'CO'],
  ['CONNECTICUT', 'CT'],
  ['DELAWARE', 'DE'],
  ['DISTRICT OF COLUMBIA', 'DC'],
  ['FLORIDA', 'FL'],
  ['GEORGIA', 'GA'],
  ['HAWAII', 'HI'],
  ['IDAHO', 'ID'],
  ['ILLINOIS', 'IL'],
  ['INDIANA', 'IN'],
  ['IOWA', 'IA'],
  ['KANSAS', 'KS'],
  ['KENTUCKY', 'KY'],
  ['LOUISIANA', 'LA'],
  ['MAINE', 'ME'],
  ['MARYLAND', 'MD'],
  ['MASSACHUSETTS', 'MA'],
  ['MICHIGAN', 'MI'],
  ['MINNESOTA', 'MN'],
  ['MISSISSIPPI', 'MS'],
  ['MISSOURI', 'MO'],
  ['MONTANA', 'MT'],
  ['NEBRASKA', 'NE'],
  ['NEVADA', 'NV'],
  ['NEW HAMPSHIRE', 'NH'],
  ['NEW JERSEY', 'NJ'],
  ['NEW MEXICO', 'NM'],
  ['NEW YORK', 'NY'],
  ['NORTH CAROLINA', 'NC'],
  ['NORTH DAKOTA', 'ND'],
  ['OHIO', 'OH'],
  ['OKLAHOMA', 'OK'],
  ['OREGON', 'OR'],
  ['PENNSYLVANIA', 'PA'],
  ['RHODE ISLAND', 'RI'],
  ['SOUTH CAROLINA', 'SC'],
  ['SOUTH DAKOTA', 'SD'],
  ['TENNESSEE', 'TN'],
  ['TEXAS', 'TX'],
  ['UTAH', 'UT'],
  ['VERMONT', 'VT'],
  ['VIRGINIA', 'VA'],
  ['WASHINGTON', 'WA'],
  ['WEST VIRGINIA', 'WV'],
  ['WISCONSIN', 'WI'],
  ['WYOMING', 'WY'],
]);
const CODES = new Set(SERVICE_STATES.values());

// Don't use a lookbehind here: the app would no longer start in Safari before 16.4.

/** Finds where a comma is missing before the state: "16 Elm St, Austin TX 78701". People and imports write this. */
const TOWN_BEFORE_STATE = /(,[^,\d]+)\s(?=[a-z]{2}\s+\d{5}(?:-\d{4})?\s*(?:,|$))/i;
const COUNTRY = /,\s*(?:USA?|United States(?: of America)?|Estados Unidos|EE\.\s?UU\.)\s*$/i;
/**
 * Finds the comma that the phone's contacts add before the ZIP code: "12 Elm St, Austin, TX, 78701". Doesn't match
 * "12 Elm St, Washington, 15301", where Washington is the town, not the state.
 */
const COMMA_BEFORE_ZIP = /(,[^,]*,[^,]*),\s*(?=\d{5}(?:-\d{4})?\s*$)/;
// A state's code or name at the end, with or without a ZIP code.
const STATE_AT_END = /(?:^|[\s,])([a-z]{2}|[a-z][a-z\s]+?)(?:\s+\d{5}(?:-\d{4})?)?\s*$/i;

/** Turns "tx " into "TX". Empty for a value that isn't text. */
export const stateInCapitals = (value: unknown): string =>
  typeof value === 'string' ? value.trim().toUpperCase() : '';

/** Whether the value is the code of a state, or of the District of Columbia. */
export const validServiceState = (value: unknown): boolean => CODES.has(stateInCapitals(value));

function findState(text: string | null | undefined): string | null {
  const state = stateInCapitals(text);
  return CODES.has(state) ? state : (SERVICE_STATES.get(state) ?? null);
}

/** The state in which the work is done. Null if the address and the client's record name different states. */
export function serviceStateFor(
  address: string | null | undefined,
  fallback: string | null | undefined,
): string | null {
  const pieces = (address ?? '')
    .trim()
    .replace(TOWN_BEFORE_STATE, '$1, ')
    .replace(COUNTRY, '')
    .replace(COMMA_BEFORE_ZIP, '$1 ')
    .split(',');
  const inAddress = findState(STATE_AT_END.exec(pieces.slice(-2).join(', '))?.[1]);
  const onRecord = findState(fallback);
  if (inAddress && onRecord && inAddress !== onRecord) return null;
  return inAddress ?? onRecord;
}
