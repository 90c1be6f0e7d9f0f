import { expect, test } from 'vitest';
import type { TextKey } from '@/i18n/messages';
import { type FormIssue, mapCreateOperatorError, validateCreateOperatorForm } from './accountForm';

type Told = [field: FormIssue['field'], key: TextKey] | null;
const told = (issue: FormIssue | null): Told => issue && [issue.field, issue.key];

test.each<[string, [name: string, password: string, label: string], Told]>([
  ['all is fine', ['Kit', 'kit-pass-1', 'North'], null],
  ['nothing is filled in: one thing at a time', [' ', '', ''], ['name', 'team.nameRequired']],
  ['a name of 80, with an emoji that counts twice', ['x'.repeat(78) + '😀', 'kit-pass-1', ''], null],
  ['a longer name', ['x'.repeat(79) + '😀', 'kit-pass-1', ''], ['name', 'team.nameMaxLength']],
  ['a tab behind the name', ['Kit\t', 'kit-pass-1', ''], ['name', 'team.nameUnsupportedCharacters']],
  ['emoji joined into one', ['👩‍🌾', 'kit-pass-1', ''], ['name', 'team.nameUnsupportedCharacters']],
  ['a wildcard', ['Kit_1', 'kit-pass-1', ''], ['name', 'team.nameUnsupportedCharacters']],
  ['a password of 8 blanks', ['Kit', ' '.repeat(8), ''], ['password', 'team.passwordRequiredHint']],
  ['7 letters', ['Kit', 'kit-pas', ''], ['password', 'team.passwordTooShort']],
  ['8 emoji', ['Kit', '😀'.repeat(8), ''], null],
  ['24 characters of three bytes', ['Kit', '€'.repeat(24), ''], null],
  ['25 of them', ['Kit', '€'.repeat(25), ''], ['password', 'team.passwordTooLong']],
  ['a long label', ['Kit', 'kit-pass-1', 'x'.repeat(81)], ['teamLabel', 'team.labelMaxLength']],
])('%s', (_case, form, expected) => {
  expect(told(validateCreateOperatorForm(...form))).toEqual(expected);
});

const UNCONFIRMED: Told = ['form', 'team.addMemberFailedRetry'];

test.each<[string, unknown, number | undefined, Told]>([
  ['a code outranks the text', { code: 'weak_password', error: 'x' }, 400, ['password', 'auth.passwordWeak']],
  ['an unknown code hides a known text', { code: 'odd', error: 'Invalid request' }, 400, UNCONFIRMED],
  ['a text alone', { error: 'Admin access required' }, 400, ['form', 'team.addMemberAdminRequired']],
  ['a text in other capitals', { error: 'invalid request' }, 400, UNCONFIRMED],
  ['a taken name, told by the status alone', {}, 409, ['name', 'team.nameAlreadyExists']],
  ['an expired session', null, 401, ['form', 'team.addMemberSessionExpired']],
  ['no session', new Error('Not authenticated'), undefined, ['form', 'team.addMemberSessionExpired']],
  ['no connection', new TypeError('Failed to fetch'), undefined, UNCONFIRMED],
  ['a broken server', 'constructor', 500, UNCONFIRMED],
])('refused: %s', (_case, failure, status, expected) => {
  expect(told(mapCreateOperatorError(failure, status))).toEqual(expected);
});
