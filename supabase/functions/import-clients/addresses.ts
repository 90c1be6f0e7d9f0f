import { wordsOf } from './words.ts';

/** Each kind of street in its spellings, the short one first. */
const STREET_KINDS = new Map(
  `st street, rd road, ave av avenue, dr drive, ln lane, ct crt court, pl place, cres cr crescent, cl close,
   blvd boulevard, hwy highway, pde parade, tce ter terrace, cct circuit, cir circle, pkwy parkway, way,
   gr grove, sq square, trl trail, gdns gardens, esp esplanade, mews, loop`
    .split(',')
    .map(wordsOf)
    .flatMap((spellings) => spellings.map((spelling) => [spelling, spellings[0]!] as const)),
);
const SHORT_WORDS = new Map(Object.entries({ north: 'n', south: 's', east: 'e', west: 'w', mount: 'mt' }));
const UNIT = /(?:\b(?:unit|apt|apartment|flat|suite|ste|u)\.? ?#?|#)(\d+[a-z]?)\b,?/i;

export const STREET_KIND = [...STREET_KINDS.keys()].join('|');

export const isStreetKind = (word: string): boolean => STREET_KINDS.has(word);

export interface AddressParts {
  /** Unit and house number. */
  numbers: string[];
  street: string[];
  /** Town, state and postcode. */
  area: string[];
}

/** Returns the same for "Unit 2, 14 Elm Street" and "2/14 Elm St". */
export function partsOf(address: string): AddressParts {
  const unit = UNIT.exec(address)?.[1]?.toLowerCase();
  const lines = address.replace(UNIT, ' ').split(',').map(shortWords);
  const words = lines.flat();
  // The street's kind comes after its name: in "12 St Kilda Rd" that is "Rd", not "St".
  const kind = words.findIndex((word, i) => isStreetKind(word) && words.slice(0, i).some(isName));
  const end =
    kind >= 0 ? kind + 1 : lines.slice(0, lines.findIndex((line) => line.some(isName)) + 1).flat().length;
  const line = words.slice(0, end);
  return {
    numbers: [...(unit ? [unit] : []), ...line.filter((word) => !isName(word))],
    street: line.filter(isName),
    area: words.slice(end),
  };
}

const isName = (word: string) => !/^\d+[a-z]?$/.test(word);
const shortWords = (text: string) =>
  wordsOf(text).map((word) => STREET_KINDS.get(word) ?? SHORT_WORDS.get(word) ?? word);

export const doorKey = ({ numbers, street }: AddressParts): string => [...numbers, ...street].join(' ');

/** An address without a town may be in any town. A shared state ("NSW") says too little. */
export function mayShareArea(a: AddressParts, b: AddressParts): boolean {
  const [ours, theirs] = [a, b].map(({ area }) =>
    area.filter((word, i) => word.length > 3 || (!i && area[1])),
  );
  return !ours!.length || !theirs!.length || ours!.some((word) => theirs!.includes(word));
}

export const isSameAddress = (a: AddressParts, b: AddressParts): boolean =>
  doorKey(a) === doorKey(b) && mayShareArea(a, b);
