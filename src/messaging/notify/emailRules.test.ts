import { expect, test } from 'vitest';
import { communicationEmail, needsPropertyEmailHandoff } from './emailRules';

const client = { email: 'ada@mail.example' };
const entry = (email: string, is_default = false) => ({ label: null, email, is_default });

test.each([
  ['no property', null, [entry('tenant@mail.example')], client.email, false],
  ['a property without a list', 'flat', null, client.email, false],
  ["a list with the client's own", 'flat', [entry(' ada@mail.example ')], client.email, false],
  [
    'the default entry',
    'flat',
    [entry('a@mail.example'), entry('b@mail.example', true)],
    'b@mail.example',
    true,
  ],
  ['a blank default entry', 'flat', [entry(' ', true), entry('a@mail.example')], 'a@mail.example', true],
  ['an emptied list', 'flat', [], null, true],
])('where an e-mail goes: %s', (_case, propertyId, emails, address, needsMailApp) => {
  expect(communicationEmail(client, propertyId, { emails })).toBe(address);
  expect(needsPropertyEmailHandoff(client, propertyId, { emails }, false)).toBe(needsMailApp);
  expect(needsPropertyEmailHandoff(client, propertyId, { emails }, true)).toBe(!!propertyId);
});
