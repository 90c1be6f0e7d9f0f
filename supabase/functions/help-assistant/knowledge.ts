import type { Language } from '../_shared/language.ts';
import type { Membership } from '../_shared/staff.ts';
import { guidesFor } from './guides.ts';

type Role = Membership['role'];

const answersFor = (role: Role, language: Language) =>
  guidesFor(role, language).map((guide) => ({ ...guide, answer: `**${guide.name}**\n${guide.text}` }));

/** What this member can do in the app, and how. */
export const knowledgeFor = (role: Role, language: Language): string[] =>
  answersFor(role, language).map(({ answer }) => answer);

/** So that "importing" and "imports" count as the same word, as do "importar" and "importo" */
const ENDING: Record<Language, RegExp> = {
  en: /(?<=.{3})(?:ing|ed|e?s|e)$/,
  es: /(?<=.{3})(?:es|[aeo]s?|s|[aei]r)$/,
};

function wordsOf(text: string, language: Language): string[] {
  const plain = text.normalize('NFD').replace(/[\p{Mark}’']/gu, '');
  const words = plain.toLowerCase().match(/[a-z\d]+/g) ?? [];
  return words.map((word) => word.replace(ENDING[language], ''));
}

/** Skipped between the words of a pair. */
const ARTICLES = new Set(['a', 'an', 'the', 'my', 'un', 'una', 'mi', 'mis']);

/** "new client" says more than its two words do apart. "add a client" also gives the pair "add client". */
const pairsOf = (words: string[]): string[] =>
  words.flatMap((word, place) => {
    const next = words.slice(place + 1, place + 3);
    return next.slice(0, ARTICLES.has(next[0] ?? '') ? 2 : 1).map((other) => `${word} ${other}`);
  });

/** Whether the words differ by one letter (added, missing or replaced) or by two swapped ones. */
function isTypo(one: string, other: string): boolean {
  if (one.length < 5 || other.length < 4 || one[0] !== other[0]) return false;
  let same = 0;
  while (same < one.length && one[same] === other[same]) same += 1;
  const [a, b] = [one.slice(same), other.slice(same)];
  const isSwapped = a[0] === b[1] && a[1] === b[0] && a.slice(2) === b.slice(2);
  return isSwapped || a.slice(1) === b || a === b.slice(1) || a.slice(1) === b.slice(1);
}

// A word or pair of the question gives this score, split among the guides that contain it.
const WORD = 1;
const PAIR = 0.5;
/**
 * The score of a word or pair is divided by how many times it occurs in all guides together, plus this number. So a
 * word that occurs only once, perhaps by chance, counts a third: 1 / (1 + 2).
 */
const CHANCE = 2;
/**
 * If the question contains a whole phrase of a guide, the guide's score rises by this number for each word of the
 * phrase. Only the longest such phrase counts.
 */
const WHOLE = 0.2;

/** If the second guide's score is at least this share of the best one's, both are the answer. */
const NEARLY = 0.7;
/**
 * The score that the best guide needs if the question has one rare word. With more words, it needs a higher score. But
 * words that most guides have, as in "how do I", hardly count.
 */
const LEAST = 0.36;
/** How much a word that no guide has, as in "change the colour", raises the needed score. */
const UNKNOWN = 1.5;

/** The guide that answers a question, or the best two. Null if none fits. */
export function answerFromGuides(question: string, language: Language, role: Role): string | null {
  const guides = answersFor(role, language).map(({ name, asked, text, answer }) => ({
    answer,
    phrases: [name, text, ...asked.split(',')].map((phrase) => wordsOf(phrase, language)),
  }));
  /** How often each word and pair stands in the phrases of each guide. */
  const counts = new Map<string, number[]>();
  guides.forEach(({ phrases }, place) => {
    for (const part of phrases.flatMap((words) => [...words, ...pairsOf(words)])) {
      if (!counts.has(part))
        counts.set(
          part,
          guides.map(() => 0),
        );
      counts.get(part)![place]! += 1;
    }
  });

  const known = [...counts.keys()];
  const words = wordsOf(question, language).map((word) =>
    counts.has(word) ? word : (known.find((other) => isTypo(word, other)) ?? word),
  );
  const parts = [
    ...[...new Set(words)].map((word) => [word, WORD] as const),
    ...[...new Set(pairsOf(words))].map((pair) => [pair, PAIR] as const),
  ];
  const fitOf = (place: number, phrases: string[][]): number => {
    const shares = parts.map(([part, weight]) => {
      const found = counts.get(part) ?? [];
      return (weight * (found[place] ?? 0)) / found.reduce((sum, count) => sum + count, CHANCE);
    });
    const whole = phrases.filter((phrase) => ` ${words.join(' ')} `.includes(` ${phrase.join(' ')} `));
    const longest = Math.max(0, ...whole.map(({ length }) => length));
    return shares.reduce((sum, share) => sum + share, WHOLE * longest);
  };
  const [best, next] = guides
    .map(({ answer, phrases }, place) => ({ answer, fit: fitOf(place, phrases) }))
    .toSorted((one, other) => other.fit - one.fit);
  const rarities = [...new Set(words)].map((word) => {
    const found = counts.get(word)?.filter((count) => count > 0);
    return found ? 1 - found.length / guides.length : UNKNOWN;
  });
  if (!words.length || best!.fit < LEAST * Math.hypot(...rarities)) return null;
  return next!.fit < NEARLY * best!.fit ? best!.answer : `${best!.answer}\n\n${next!.answer}`;
}
