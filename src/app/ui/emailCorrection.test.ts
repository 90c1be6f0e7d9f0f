import { expect, test } from 'vitest';
import { suggestEmailCorrection } from './emailCorrection';

test.each([
  ['a@gmial.com', 'a@gmail.com'],
  ['a@hotmail.co', 'a@hotmail.com'],
  ['a@hotmal.cmo', 'a@hotmail.com'],
  ['a@yahooocom', 'a@yahoo.com'],
  ['a@gmail..com', 'a@gmail.com'],
  ['a@gmial.co.uk', 'a@gmail.co.uk'],
  ['  Ada.Fern+x@work@GMAI.com ', 'Ada.Fern+x@work@gmail.com'],
])('%s was meant as %s', (typed, meant) => expect(suggestEmailCorrection(typed)).toBe(meant));

test.each([
  ['right', 'a@gmail.com'],
  ['right, in capitals', 'a@Gmail.Com'],
  ['right elsewhere', 'a@yahoo.co.uk'],
  ['of another provider, which may end so', 'a@fern.co'],
  ['of one with a longer name', 'a@gmail2com'],
  ['no domain', 'gmial.com'],
  ['nothing before it', '@gmial.com'],
  ['nothing behind it', 'a@'],
  ['dots alone', 'a@..'],
  ['no letters of a domain', 'a@gm_ial.com'],
  ['empty', undefined],
])('%s is left alone', (_case, typed) => expect(suggestEmailCorrection(typed)).toBeNull());
