import { normalizePayer, withoutAccents } from './payerText.ts';

// The words by which a client's name is recognised in a bank line.

type Text = string | null | undefined;

export const NAME_NOISE_WORDS: ReadonlySet<string> = new Set(
  'LLC INC PTY LTD CO SERVICES SERVICE LAWN LAWNS GARDEN GARDENS GARDENING MOWING LANDSCAPING PROPERTY PROPERTIES MANAGEMENT THE AND OF MR MRS MS DR'.split(
    ' ',
  ),
);

/** All words of a text, also the bank's own. */
export const lineWords = (text: Text): string[] =>
  withoutAccents(text)
    .toUpperCase()
    .match(/[A-Z]+/g) ?? [];

export const distinctiveNameTokens = (name: Text): string[] =>
  normalizePayer(name)
    .split(' ')
    .filter((word) => /^[A-Z]{3,}$/.test(word) && !NAME_NOISE_WORDS.has(word));

/**
 * Finds the clients with a word that begins like a word of the text. Only these are compared closely: thousands would
 * take too long.
 */
export function clientsByWord<Client>(clients: Client[], wordsOf: (client: Client) => string[]) {
  const startOf = (word: string) => word.slice(0, 4);
  const byStart = Map.groupBy(
    clients.flatMap((client) => wordsOf(client).map((word) => ({ client, start: startOf(word) }))),
    ({ start }) => start,
  );
  return (words: string[]): Set<Client> =>
    new Set(words.flatMap((word) => byStart.get(startOf(word)) ?? []).map(({ client }) => client));
}
