import { expect, test } from 'vitest';
import { redactObject } from './redact';

test('a record loses secrets and personal data by their keys, and what lies too deep', () => {
  const record = {
    Authorization: 'Bearer abc',
    emailToken: { value: 'abc' },
    client: [{ name: 'Ada', phones: ['0412 345 678'], email_status: 'sent', archived: false, notes: null }],
    message: 'mail to ada@mail.example',
    a: { b: { c: { d: { e: { f: 1 } } } } },
  };
  const before = structuredClone(record);
  expect(redactObject(record)).toEqual({
    Authorization: '[REDACTED]',
    emailToken: '[REDACTED]',
    client: [{ name: 'Ada', phones: '[PII]', email_status: '[PII]', archived: false, notes: null }],
    message: 'mail to ada@mail.example',
    a: { b: { c: { d: { e: { f: '[Max Depth]' } } } } },
  });
  expect(record).toEqual(before);
});
