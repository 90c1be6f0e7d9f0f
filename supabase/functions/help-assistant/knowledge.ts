import type { Membership } from '../_shared/staff.ts';
import { FEATURES } from './features.ts';
import { guidesFor } from './guides.ts';

export type Language = keyof typeof FEATURES;

// Too common to tell what a question is about
const COMMON = new Set(
  `
    about add after all also and any app are been before but can client clients could day days did does every for from
    get had has have help here how into its job jobs just like log make more need new not off one only open other our out
    payment payments please put run see set should some tap tavrel than that the them then there these they this use
    used want was way what when where which who why will with work worked working works would you your
    agrega agregar agrego ahora algo ayuda cada cliente clientes como con cual cuando debo del desde dia dias donde esta este esto hace hacer
    hasta hay las los mas mis mucho muy nada necesito otro otra pago pagos para pero podria por porque pueda puede puedo
    que quiero sabe ser sin sobre solo son sus tengo tiene toda todas todo todos trabajo trabajos una uno ver
  `.split(/\s+/),
);

const SHORTEST = 3;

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

/** Whether a member with this role finds the feature in the app. */
const isFoundBy = (role: Membership['role'], place: number): boolean => {
  const [name] = FEATURES.en[place]!;
  if (role === 'operator') return name === CREW_FEATURE;
  return role === 'admin' || !OWNER_FEATURES.includes(name);
};

/** All that can be asked about. What this member doesn't find in the app has no text. */
const subjectsFor = (role: Membership['role'], language: Language) => [
  // Of two that fit as well, the one that says how to do it comes first.
  ...guidesFor(role, language).map(({ name, asked, text }) => ({
    name: wordsOf(`${name} ${asked}`),
    about: wordsOf(text ?? ''),
    text: text && `**${name}**\n${text}`,
  })),
  ...FEATURES[language].map(([name, tagline, ...points], place) => ({
    name: wordsOf(name),
    about: wordsOf([tagline, ...points].join(' ')),
    text: isFoundBy(role, place)
      ? [`**${name}**`, tagline, ...points.map((point) => `• ${point}`)].join('\n')
      : undefined,
  })),
];

/** What this member can do in the app, and how. */
export const knownTo = (role: Membership['role'], language: Language): string[] =>
  subjectsFor(role, language).flatMap(({ text }) => text ?? []);

// A word of a subject's name is enough, of the sentences about it it takes three. Either says less when subjects share it.
const NAME_COUNTS = 1;
const SENTENCE_COUNTS = 0.2;
const LEAST = 0.45;

/** What there is to say about the subject of a question; null when it is about none. */
export function knownAnswer(question: string, language: Language, role: Membership['role']): string | null {
  const asked = [...new Set(wordsOf(question))];
  // All of them, for every role: a word that several share says little, also to who finds only one of these.
  const known = subjectsFor(role, language);
  const countOf = (word: string, part: 'name' | 'about') =>
    known.filter((subject) => subject[part].includes(word)).length;

  const scored = known.map(({ name, about, text = null }) => {
    const points = asked.map((word) => {
      if (name.includes(word)) return NAME_COUNTS / countOf(word, 'name');
      return about.includes(word) ? SENTENCE_COUNTS / countOf(word, 'about') : 0;
    });
    return { text, score: text ? points.reduce((sum, each) => sum + each, 0) : 0 };
  });
  const best = scored.reduce((one, other) => (other.score > one.score ? other : one));
  return best.score >= LEAST ? best.text : null;
}
