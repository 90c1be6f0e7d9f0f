import { expect, test } from 'vitest';
import { isFailureEvent, safeFailurePayload, safeFailureText } from './scrub';

const jwt = `${btoa('{"alg":"HS256"}').replaceAll('=', '')}.eyJzdWIiOiIxIn0.c2ln-_`;

test.each([
  ['token abc', '[SECRET]'],
  ['my_apiKey=abc, kept', 'my_[SECRET], kept'],
  ['the token', 'the token'],
  [`Bearer ${jwt}; kept`, '[TOKEN]; kept'],
  [`refused ${jwt} here`, 'refused [TOKEN] here'],
  ['with sk_live_4eC39 or xoxb-12-ab', 'with [KEY] or [KEY]'],
  ['Failed: https://au.example/rest?phone=0412 <b>', 'Failed: [URL] <b>'],
  ['to jo.o+x@mail.example.au.', 'to [EMAIL].'],
  ['at 12 Old Mill Road now', 'at [ADDRESS] now'],
  ['card 4242 4242 4242 4242 declined', 'card [NUMBER]declined'],
  ['call 0412 345 678', 'call [PHONE]'],
  ['call +1 (303) 555-0182', 'call [PHONE]'],
  ['job 1234567 at 10:30', 'job 1234567 at 10:30'],
  ['violates "clients_pkey"', 'violates [VALUE]'],
  ["couldn't and didn't", 'couldn[VALUE]t'],
  ['jo%40mail.example %FF', '[EMAIL] [ENCODED]'],
  ['one\r\n\ttwo', 'one two'],
  [`${'x'.repeat(395)} jo@mail.example`, `${'x'.repeat(395)} [EMA`],
])('a failure text %j goes out as %j', (text, expected) => {
  expect(safeFailureText(text)).toBe(expected);
});

test('a whole page as a failure text does not hold up the app', () => {
  expect(safeFailureText('a.'.repeat(100_000))).toBe('a.'.repeat(200));
});

test('a failure tells the known fields alone', () => {
  const job_id = '9F0c3d52-7a1b-4c1e-8e6f-0a1b2c3d4e5f';
  const payload = {
    message: 'no row for jo@mail.example',
    cause: { detail: 'x' },
    status: 500,
    ms: Number.NaN,
    retried: true,
    phone: '0412 345 678',
    job_id,
    invoice_id: 'jo@mail.example',
    request_id: 'req_4eC39HqLyjWDarjtT1',
  };
  expect(safeFailurePayload(payload)).toEqual({
    status: 500,
    message: 'no row for [EMAIL]',
    request_id: 'req_4eC39HqLyjWDarjtT1',
    job_id,
    invoice_id: '[EMAIL]',
  });
});

test.each([
  ['action', 'signup_fail', true],
  ['status', 'sync:error', true],
  ['lifecycle', 'Unhandled_rejection', true],
  ['api_fail', 'GET jobs', true],
  ['action', 'job_done', false],
])('%s %s is a failure: %s', (type, name, expected) => {
  expect(isFailureEvent(type, name)).toBe(expected);
});
