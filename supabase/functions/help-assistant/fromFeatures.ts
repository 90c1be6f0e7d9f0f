import type { Membership } from '../_shared/staff.ts';
import { FEATURES } from './features.ts';

export type Language = keyof typeof FEATURES;

// Too common to tell what a question is about
const COMMON = new Set(
  `
    about after also been before client clients could does every from have help here into just like make more need
    only other payment payments please should some tavrel than that them then there these they this used want what
    when where which will with work works would your
    ahora algo ayuda cada cliente clientes como cual cuando debo desde donde esta este esto hace hacer hasta mucho
    nada necesito pago pagos para pero podria porque pueda puede puedo quiero sabe sobre solo tengo tiene toda todas
    todo todos
  `.split(/\s+/),
);

const SHORTEST = 4;

/** So that "importing" and "imports" count as the same word, as do "importar" and "importo" */
const ENDING = /(?<=.{3})(?:ing|ed|es|s|[aeo]s?|[aei]r)$/;

const wordsOf = (text: string): string[] =>
  text
    .normalize('NFD')
    .replace(/\p{Mark}/gu, '')
    .toLowerCase()
    .split(/[^a-z]+/)
    .filter((word) => word.length >= SHORTEST && !COMMON.has(word))
    .map((word) => word.replace(ENDING, ''));

/** All others need screens that crew members can't open. */
const CREW_FEATURE = 'Offline Mode';
/** The office can't open the settings that these need. */
const OWNER_FEATURES = [
  'Morning Briefing',
  'Stripe Payments',
  'Accountant Portal',
  'CSV Exports',
  'Crew Mode',
];

/** For a filter of the features in any language: what a member with this role finds in the app. */
const isFoundBy = (role: Membership['role']) => (_feature: unknown, place: number) => {
  const [name] = FEATURES.en[place]!;
  if (role === 'operator') return name === CREW_FEATURE;
  return role === 'admin' || !OWNER_FEATURES.includes(name);
};

export const featuresOf = (role: Membership['role'], language: Language) =>
  FEATURES[language].filter(isFoundBy(role));

const features = (language: Language) =>
  FEATURES[language].map(([name, tagline, ...points]) => ({
    name: wordsOf(name),
    about: wordsOf([tagline, ...points].join(' ')),
    text: [`**${name}**`, tagline, ...points.map((point) => `• ${point}`)].join('\n'),
  }));

// A word of a feature's name is enough, of the sentences about it it takes three. Either says less when features share it.
const NAME_COUNTS = 1;
const SENTENCE_COUNTS = 0.2;
const LEAST = 0.45;

/** The feature that a question is about, in the app's own words; null when it is about none. */
export function answerFromFeatures(
  question: string,
  language: Language,
  role: Membership['role'],
): string | null {
  const asked = [...new Set(wordsOf(question))];
  // All of them, for every role: a word that several share says little, also to who finds only one of these.
  const known = features(language);
  const countOf = (word: string, part: 'name' | 'about') =>
    known.filter((feature) => feature[part].includes(word)).length;

  const scored = known.filter(isFoundBy(role)).map(({ name, about, text }) => {
    const points = asked.map((word) => {
      if (name.includes(word)) return NAME_COUNTS / countOf(word, 'name');
      return about.includes(word) ? SENTENCE_COUNTS / countOf(word, 'about') : 0;
    });
    return { text, score: points.reduce((sum, each) => sum + each, 0) };
  });
  const best = scored.reduce((one, other) => (other.score > one.score ? other : one));
  return best.score >= LEAST ? best.text : null;
}
