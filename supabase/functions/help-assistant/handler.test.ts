import { expect, test, vi } from 'vitest';
import { completion } from '../../../local/outside/model.ts';
import { en } from '../../../src/i18n/catalog/en.ts';
import { es } from '../../../src/i18n/catalog/es.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { FEATURES } from './features.ts';
import { answerFromFeatures } from './fromFeatures.ts';

const backend = freshBackend();

const ask = (message: string, who: PersonName | 'nobody' = 'crew') =>
  callFunction(backend, who, 'help-assistant', { message, history: [], support_inbox: true });

type Texts = { [name: string]: string | Texts };
const pathsIn = (texts: Texts, path = ''): [text: string, path: string][] =>
  Object.entries(texts).flatMap(([name, text]) =>
    typeof text === 'string' ? [[text, `${path}.${name}`]] : pathsIn(text, `${path}.${name}`),
  );

test("the features are worded as in the app's catalogue, in both languages", () => {
  const paths = { en: pathsIn(en), es: pathsIn(es) };
  const keysOf = (text: string, language: 'en' | 'es') =>
    paths[language].filter(([known]) => known === text).map(([, path]) => path);
  const spanish = FEATURES.es.flat();
  FEATURES.en.flat().forEach((text, place) => {
    const sameText = keysOf(spanish[place]!, 'es');
    expect(
      keysOf(text, 'en').some((path) => sameText.includes(path)),
      text,
    ).toBe(true);
  });
});

test.each([
  ['en', 'How do I import my clients?', 'Import Clients'],
  ['en', 'Can I work offline?', 'Offline Mode'],
  ['en', 'How do I change my bank account?', undefined],
  ['en', 'The app crashes when I open the map', undefined],
  ['es', '¿Cómo importo mis clientes?', 'Importar clientes'],
  ['es', 'Necesito hablar con alguien', undefined],
] as const)('in %s, "%s" is about %s', (language, question, feature) => {
  expect(answerFromFeatures(question, language, 'admin')?.split('\n')[0]).toBe(feature && `**${feature}**`);
});

test('crew members are told only of what they find in the app', () => {
  const answers = [
    'Can I work offline?',
    'How do I add a team member?',
    'How do expenses work?',
    'Is there a dark mode?',
  ].map((question) => answerFromFeatures(question, 'en', 'operator')?.split('\n')[0]);
  expect(answers).toEqual(['**Offline Mode**', undefined, undefined, undefined]);
});

test.each([
  ['How do I export my clients to CSV?', 'CSV Exports', undefined],
  ['How do I turn on the morning briefing?', 'Morning Briefing', undefined],
  ['How do I import my clients?', 'Import Clients', 'Import Clients'],
])('"%s" is about %s, and for the office %s', (question, owners, offices) => {
  const answerFor = (role: 'admin' | 'office') =>
    answerFromFeatures(question, 'en', role)?.split('\n')[0]?.replaceAll('*', '');
  expect([answerFor('admin'), answerFor('office')]).toEqual([owners, offices]);
});

test('without a model, members get an answer in their language, or the offer of a person', async () => {
  expect(await ask('Can I work offline?')).toMatchObject({ success: true, offer_human: false });
  await backend.regions.AU.db.query(`update profiles set language = 'es' where id = $1`, [people.crew.id]);
  expect(await ask('¿?')).toEqual({
    success: true,
    response: 'Lo siento, esa respuesta no la sé.',
    offer_human: true,
  });
  expect(await ask('Hi', 'nobody')).toEqual({ success: false, code: 'not_signed_in' });
  expect(await ask('Hi', 'switchedOff')).toEqual({ success: false, code: 'not_a_member' });
});

test('a model answers, and the features do when it fails', async () => {
  const MODEL = { path: '/model/chat/completions' };
  backend.regions.AU.settings.HELP_MODEL = 'played';
  const answer = { response: 'Tap the plus.', offer_human: true };
  backend.faults.next(MODEL, { status: 200, body: completion(JSON.stringify(answer)) });
  expect(await ask('How do I import clients?', 'owner')).toEqual({ success: true, ...answer });

  const logged = vi.spyOn(console, 'error').mockReturnValue();
  backend.faults.next(MODEL, { status: 200, body: completion('I would rather not.') });
  expect((await ask('How do I import clients?', 'owner')).response).toMatch('**Import Clients**');
  expect(logged).toHaveBeenCalledOnce();
});

test('who asks without end is told to wait, and others still get answers', async () => {
  const answers = await Promise.all(Array.from({ length: 61 }, () => ask('Hello', 'office')));
  expect(answers).toContainEqual({ success: false, error: expect.stringMatching('a lot of questions') });
  expect(await ask('Hello', 'stranger')).toMatchObject({ success: true });
});
