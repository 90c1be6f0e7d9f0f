/*
 * Checks the help assistant both from inside and through its endpoint. Some tests call
 * `answerFromGuides` and `knowledgeFor` directly with a language and a role, while others send a
 * message with `ask` to the one `backend` of this file and look at the reply. Before these, the
 * names in `GUIDES` are held against the two catalogues. A model's reply has to be set up with
 * `backend.faults.next` before the question that is to receive it.
 */
import { expect, test, vi } from 'vitest';
import { completion } from '../../../local/outside/model.ts';
import { en } from '../../../src/i18n/catalog/en.ts';
import { es } from '../../../src/i18n/catalog/es.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { agreeToModel, callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { GUIDES } from './guides.ts';
import { answerFromGuides, knowledgeFor } from './knowledge.ts';

const backend = freshBackend();

const ask = (message: string, who: PersonName | 'nobody' = 'crew') =>
  callFunction(backend, who, 'help-assistant', { message, history: [], support_inbox: true });

type Texts = { [name: string]: string | Texts };
/**
 * Flattens a nested catalogue into pairs of text and path: `{ a: { b: 'Save' } }` gives `[['Save',
 * '.a.b']]`. The same text can stand at several paths, so it may occur in several pairs.
 */
const pathsIn = (texts: Texts, path = ''): [text: string, path: string][] =>
  Object.entries(texts).flatMap(([name, text]) =>
    typeof text === 'string' ? [[text, `${path}.${name}`]] : pathsIn(text, `${path}.${name}`),
  );

const paths = { en: pathsIn(en), es: pathsIn(es) };
const keysOf = (text: string, language: 'en' | 'es') =>
  paths[language].filter(([known]) => known === text).map(([, path]) => path);

/** The English texts whose translation in the catalogue isn't the Spanish text at the same place. */
const unlikeCatalogue = (english: string[], spanish: string[]) =>
  english.filter((text, place) => {
    const sameText = keysOf(spanish[place] ?? '', 'es');
    // One shared path is enough, because a text used at several places may be translated
    // differently at each. An English text that the catalogue lacks has no paths, so it is
    // reported too.
    return !keysOf(text, 'en').some((path) => sameText.includes(path));
  });

test("guides name buttons and screens as the app's catalogue does, in both languages", () => {
  const named = (text: string) => [...text.matchAll(/\*\*(.+?)\*\*/g)].map(([, name]) => name!);
  for (const { en: english, es: spanish } of GUIDES.flatMap(({ how }) => Object.values(how))) {
    // `unlikeCatalogue` pairs the names by position and walks the English list alone, so a surplus
    // Spanish name would go unnoticed without this check. Both languages must also name their
    // buttons in the same order.
    expect(named(spanish), spanish).toHaveLength(named(english).length);
    expect(unlikeCatalogue(named(english), named(spanish)), english).toEqual([]);
  }
});

/**
 * Takes the guide names out of an answer: lines that are bold from start to end. Bold names within
 * a sentence don't match, and null gives an empty list.
 */
const namesIn = (answer: string | null) => answer?.match(/(?<=^\*\*).+(?=\*\*$)/gm) ?? [];

// "cleint" finds its guide because `isTypo` sees "ei" and "ie" swapped after the common "cl", with
// the same "nt" behind them. "grand" can't become "brand", as the first letters must agree. A row
// with one name also demands that the second guide scores below 0.7 of the best one; otherwise
// both names would be in the list, the best first.
test.each([
  ['en', 'How do I add a new client?', ['New clients']],
  ['en', 'how do i add a new cleint', ['New clients']],
  ['en', 'add client', ['New clients']],
  ['en', 'add job', ['Booking jobs, and how often they repeat']],
  ['en', 'how do i invoice', ['Sending invoices']],
  ['en', 'how do i turn on text reminders', ['Messages to many clients, and reminders of visits']],
  ['en', 'Customer quit for good', ['Changing or archiving a client']],
  ['en', 'How do I fix an invoice I already sent?', ['An invoice that was sent']],
  ['en', 'When do I get my money from card payments?', ['Payouts, refunds and disputes']],
  ['en', 'I got a new phone', ['Logging in, passwords and a new phone']],
  ['en', 'How do I change the date?', ['Skipping, moving or cancelling jobs', 'An invoice that was sent']],
  ['en', 'What is Find slot?', ['Booking jobs, and how often they repeat']], // a button's name
  ['en', 'What is the weather like?', []],
  ['en', 'Is there a dark mode?', []],
  ['en', 'dark mode', []],
  ['en', 'Tell me a joke', []],
  ['en', 'Who wins the grand final?', []], // no typo of "brand"
  ['es', '¿Cómo importo mis clientes?', ['Clientes nuevos']],
  ['es', '¿Dónde veo las hojas de horas?', ['Entrada, salida y horas']],
  ['es', '¿Cómo agrego un gasto?', ['Gastos']],
  ['es', '¿Qué hora es en Japón?', []],
] as const)('in %s, "%s" is about %j', (language, question, names) => {
  expect(namesIn(answerFromGuides(question, language, 'admin'))).toEqual(names);
});

test.each([
  ['operator', 'How do I clock in?', 'On **My Run**, tap **CLOCK IN**'],
  ['office', 'How do I clock in?', 'Crew members clock in on their own phones.'],
  ['operator', 'I forgot my PIN', 'Tap **LOG IN**, then **Logging in as a team member?**'],
  ['operator', 'How do I skip a job?', 'If you can’t do a job, tap the three dots'],
  ['operator', 'How do I send a quote?', 'The owner and the office do this: ask them.'],
  ['office', 'How do I send a quote?', 'Open **Quotes** in the menu'],
  ['office', 'How do I add a team member?', 'Only the owner can do this: ask them.'],
  ['admin', 'How do I add a team member?', 'In **Settings**, open **Team**'],
] as const)(
  'for %s, the answer to "%s" is what they find in the app, or whom to ask',
  (role, question, how) => {
    // The first line of an answer is the guide's name, so index 1 is where its text begins. The
    // text is cut to the length of `how`, which lets a row give just the opening words.
    expect(answerFromGuides(question, 'en', role)?.split('\n')[1]?.slice(0, how.length)).toBe(how);
  },
);

test('without a model, members get an answer in their language, or the offer of a person', async () => {
  expect(await ask('Can I work offline?')).toMatchObject({ success: true, offer_human: false });
  await backend.regions.AU.db.query(`update profiles set language = 'es' where id = $1`, [people.crew.id]);
  // "¿?" holds no letter or digit, so `wordsOf` finds no words and `answerFromGuides` returns
  // null. The handler then falls back on its own text in the member's language.
  expect(await ask('¿?')).toEqual({
    success: true,
    response: 'Lo siento, esa respuesta no la sé.',
    offer_human: true,
  });
  expect(await ask('Hi', 'nobody')).toEqual({ success: false, code: 'not_signed_in' });
  expect(await ask('Hi', 'switchedOff')).toEqual({ success: false, code: 'not_a_member' });
});

test('the model too learns of nothing that crew members don’t find in the app', () => {
  const staffOnly = /Open \*\*(Timesheets|Quotes|Invoices|Expenses)/;
  // Shows that the pattern does match where these guides are included. Without this, a change in
  // their wording could make the next expectation pass for the wrong reason.
  expect(knowledgeFor('admin', 'en').join()).toMatch(staffOnly);
  expect(knowledgeFor('operator', 'en').join()).not.toMatch(staffOnly);
});

test('a model answers, and the guides do when it fails', async () => {
  const MODEL = { path: '/model/chat/completions' };
  backend.regions.AU.settings.HELP_MODEL = 'played';
  await agreeToModel(backend, 'owner');
  const answer = { response: 'Tap the plus.', offer_human: true };
  backend.faults.next(MODEL, { status: 200, body: completion(JSON.stringify(answer)) });
  expect(await ask('How do I import clients?', 'owner')).toEqual({ success: true, ...answer });

  // Replaces `console.error` so that the expected fault is counted and not printed.
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  // This reply arrives with status 200 but isn't JSON, so parsing it throws and the guides answer
  // the same question.
  backend.faults.next(MODEL, { status: 200, body: completion('I would rather not.') });
  expect((await ask('How do I import clients?', 'owner')).response).toMatch('**New clients**');
  expect(logged).toHaveBeenCalledOnce();
});

test('who asks without end is told to wait, and others still get answers', async () => {
  const answers = await Promise.all(Array.from({ length: 61 }, () => ask('Hello', 'office')));
  // The limit is 60 questions per business in 60 minutes, so 61 at once go over it. They run side
  // by side, so the test doesn't say which one is refused.
  expect(answers).toContainEqual({ success: false, error: expect.stringMatching('a lot of questions') });
  expect(await ask('Hello', 'stranger')).toMatchObject({ success: true });
});
