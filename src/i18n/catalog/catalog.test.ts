import { expect, test } from 'vitest';
import { en } from './en';
import { es } from './es';

interface Texts {
  readonly [name: string]: string | Texts;
}

function textsByKey(texts: Texts, prefix = ''): [key: string, text: string][] {
  return Object.entries(texts).flatMap(([name, value]) =>
    typeof value === 'string' ? [[prefix + name, value]] : textsByKey(value, `${prefix}${name}.`),
  );
}

function groupsByKey(texts: Texts, prefix = ''): [key: string, members: string[]][] {
  return Object.entries(texts).flatMap(([name, value]) =>
    typeof value === 'string'
      ? []
      : [[prefix + name, Object.keys(value)], ...groupsByKey(value, `${prefix}${name}.`)],
  );
}

const placeholders = (text: string) => [...new Set(text.match(/\{\w+\}/g))].toSorted().join(' ');

test('every Spanish text has the placeholders of its English text', () => {
  const spanish = new Map(textsByKey(es));
  const different = textsByKey(en)
    .map(([key, text]) => ({
      key,
      english: placeholders(text),
      spanish: placeholders(spanish.get(key) ?? ''),
    }))
    .filter((text) => text.english !== text.spanish);
  expect(different).toEqual([]);
});

// A group is a plural if it has a "one", or nothing but an "other".
test.each([
  ['English', en],
  ['Spanish', es],
])('every %s plural pair has its "one" and its "other"', (_language, texts) => {
  const broken = groupsByKey(texts)
    .filter(([, members]) => members.includes('one') || members.join() === 'other')
    .filter(([, members]) => members.toSorted().join() !== 'one,other')
    .map(([key]) => key);
  expect(broken).toEqual([]);
});

test.each([
  ['English', en],
  ['Spanish', es],
])('the %s steps for a crew member’s first sign-in name the buttons as they are', (_language, texts) => {
  expect(texts.team.loginRecipe).toContain(texts.auth.logIn);
  expect(texts.team.loginRecipe).toContain(texts.auth.teamMemberLogin);
});
