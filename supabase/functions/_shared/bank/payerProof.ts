import { clientTest, lineTextOf } from './clientIdentity.ts';
import { clientsByWord, NAME_NOISE_WORDS } from './clientNames.ts';
import { PAYER_NOISE_WORDS } from './payerKeys.ts';
import { normalizePayer, withoutAccents } from './payerText.ts';

// Whether a deposit can only come from one client. Nobody is reminded of an invoice that was paid by itself, so what leaves a
// doubt is put to the owner.

/** What speaks for the client besides the text. */
interface OtherSigns {
  /** The owner has had this payer remembered for them. */
  isRemembered: boolean;
  /** Nobody else owes the amount. */
  isOnly: boolean;
}

export type PayerProof = (
  description: string,
  clientId: string | null | undefined,
  signs: OtherSigns,
) => boolean;

/**
 * How surely a text names its payer: 4 by a client's name alone, 3 beside other words, 2 by a part of the name or for their
 * family, 1 as somebody who is no client. 0 is nobody, or more than one.
 */
const certaintyNeeded = ({ isRemembered, isOnly }: OtherSigns): number =>
  (isRemembered ? 1 : 3) + (isOnly ? 0 : 1);

/** What banks and payers write that names nobody. */
const EVERYDAY_WORDS = new Set([
  ...NAME_NOISE_WORDS,
  ...PAYER_NOISE_WORDS,
  ...`FASTER PAYMENTS GIRO BGC FT INV NO NUMBER THANKS THANK YOU CHEERS HOUSE HOME YARD FRONT BACK STREET ST ROAD RD MOW MOWS
  GRASS HEDGE HEDGES TREE TREES WEEDS WEEDING CUT CUTTING TRIM TRIMMING CLEAN CLEANING WASH WASHING WINDOWS GUTTERS WORK JOB
  VISIT WEEK FORTNIGHT MONTH JAN JANUARY FEB FEBRUARY MAR MARCH APR APRIL MAY JUN JUNE JUL JULY AUG AUGUST SEP SEPT SEPTEMBER
  OCT OCTOBER NOV NOVEMBER DEC DECEMBER`.split(/\s+/),
]);
/** Clients are also friends, employers or shops, and send money for other things than our work. */
const OTHER_CAUSES = new Set(
  `BIRTHDAY BONUS CLAIM DINNER DONATION GIFT LOAN LUNCH PENSION RAFFLE RENT SALARY TICKET TICKETS
  WAGE WAGES WARRANTY WEDDING`.split(/\s+/),
);
/** Such a payer may be a client too, but pays for another. */
const FOR_FAMILY = /\b(?:mum|mom|dad|nan)s?\b/i;

/** Letters and short numbers inside a code are left out, and so is whom the payer thanks. */
const wordsOf = (text: string): string[] =>
  withoutAccents(text)
    .toUpperCase()
    .replace(/['’.]/g, '')
    .replace(/\bTHANKS? (?:YOU )?[A-Z]+/g, ' ')
    .match(/\b[A-Z]\b|[A-Z]{2,}|\d{3,}/g) ?? [];

/** Neighbouring words of a name, as lines may have them: "ANA ROSA" is "ANAROSA" or "AR". */
interface NamePart {
  from: number;
  to: number;
  text: string;
  initials: string;
}

const MOST_JOINED = 3;

function partsOf(name: string): NamePart[] {
  const words = wordsOf(name).filter((word) => !NAME_NOISE_WORDS.has(word));
  return words.flatMap((_first, from) =>
    words.slice(from, from + MOST_JOINED).map((_last, more) => {
      const to = from + more + 1;
      const joined = words.slice(from, to);
      return { from, to, text: joined.join(''), initials: joined.map((word) => word.charAt(0)).join('') };
    }),
  );
}

/** The words of a line that stand for those of a name, as "ROWAN" and "BC" do for Rowan Bowls Club. */
function wordsFor(parts: NamePart[], line: string[]): string[] {
  let left = parts;
  /** Each word of the name counts once. */
  const take = (fits: (part: NamePart) => boolean) => {
    const found = left.find(fits);
    if (found) left = left.filter(({ from, to }) => to <= found.from || from >= found.to);
    return found;
  };
  const wholes = line.flatMap((word, at) => {
    // Banks cut long names short.
    const isIt = ({ text }: NamePart) => text === word || (word.length >= 4 && text.startsWith(word));
    const part = word.length > 1 && take(isIt);
    return part ? { word, at, part } : [];
  });
  const words = wholes.map(({ word }) => word);
  // "J THOMAS" is Jane Thomas, but neither Thomas Jones nor Jane Thomasson.
  const name = wholes.find(({ word, part }) => word === part.text || word.length >= 8);
  if (!name) return words;
  const isShort = (word: string, at: number) =>
    take(({ initials, from }) => initials === word && (at > name.at || from < name.part.from));
  return [...words, ...line.filter(isShort)];
}

interface KnownClient {
  id: string;
  names: string[];
  phones: string[];
  addresses: string[];
}

export function payerProofAmong(clients: KnownClient[]): PayerProof {
  // Where another client has a number, "Mill Lane" is no house.
  const streets = new Set(
    clients.flatMap(({ addresses }) => addresses.map((address) => /^\S*\d\S* ([^,]+),/.exec(address)?.[1])),
  );
  const known = clients.map(({ id, names, phones, addresses }) => {
    const places = addresses.flatMap((address) => /^[^\d,]+(?=,)/.exec(address) ?? []);
    const houses = places.filter((place) => !streets.has(place));
    return {
      id,
      names: [...names, ...houses].map(partsOf),
      isAt: clientTest({ clientName: '', phones, addresses }),
    };
  });
  const clientsAlike = clientsByWord(known, ({ names }) => names.flat().map(({ text }) => text));

  function payerIn(description: string): { id?: string; certainty: number } {
    const line = [...new Set(wordsOf(description))].filter((word) => /\d/.test(word) || normalizePayer(word));
    const text = lineTextOf(description);
    // Most lines have neither a phone nor a house, and each of thousands of clients would be asked.
    const hasPlace = text.phones.length > 0 || /\d[A-Z]? [A-Z]{3}/.test(text.address);
    const placed = new Set(hasPlace ? known.filter(({ isAt }) => isAt(text)) : []);
    const [best, ...others] = [...new Set([...placed, ...clientsAlike(line)])]
      .map((client) => ({
        id: client.id,
        isAt: placed.has(client),
        words: new Set(client.names.flatMap((name) => wordsFor(name, line))),
        isOneWord: client.names.some(
          ([only, ...more]) => only && !more.length && only.text.length >= 5 && line.includes(only.text),
        ),
      }))
      .filter(({ words, isAt }) => words.size || isAt)
      .sort((a, b) => Number(b.isAt) - Number(a.isAt) || b.words.size - a.words.size);
    const strange = line.filter(
      (word) => !/\d/.test(word) && !best?.words.has(word) && !EVERYDAY_WORDS.has(word),
    );
    if (!best) return { certainty: strange.length > 1 ? 1 : 0 };
    if (strange.some((word) => OTHER_CAUSES.has(word))) return { certainty: 0 };
    // Whatever names another client has to name this one too, and something more.
    const isAlone = others.every(
      ({ words, isAt }) =>
        !isAt && words.size < best.words.size && [...words].every((word) => best.words.has(word)),
    );
    if (!isAlone) return { certainty: 0 };
    const isNamed = best.isAt || best.words.size > 1 || best.isOneWord;
    if (!isNamed || FOR_FAMILY.test(description)) return { id: best.id, certainty: 2 };
    return { id: best.id, certainty: strange.some((word) => word.length > 1) ? 3 : 4 };
  }

  const answers = new Map<string, ReturnType<typeof payerIn>>();
  return (description, clientId, signs) => {
    const payer = answers.get(description) ?? payerIn(description);
    answers.set(description, payer);
    return payer.certainty >= certaintyNeeded(signs) && (!payer.id || payer.id === clientId);
  };
}
