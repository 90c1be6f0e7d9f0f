import { expect, test } from 'vitest';
import { senderIn } from './sender.ts';

const PASS =
  'amazonses.com; spf=pass (spfCheck: domain of _spf.google.com designates 74.125.229.4 as permitted sender)' +
  ' client-ip=74.125.229.4; envelope-from=sam@gmail.com; helo=mail-dy2-f4.google.com;' +
  '\r\n dkim=pass header.i=@gmail.com; dmarc=pass header.from=gmail.com;';

const headOf = (from: string, ...findings: string[]) =>
  [
    'Return-Path: <sam@gmail.com>',
    ...findings.map((one) => `Authentication-Results: ${one}`),
    `From: ${from}`,
    'Subject: Receipt',
  ].join('\r\n');

test.each([
  ['Sam Field <Sam@Gmail.com>'],
  ['sam@gmail.com'],
  ['"Field, Sam"\r\n <sam@gmail.com>'],
  ['"ana@acme.example" <sam@gmail.com>'],
])('the address of %s', (from) => {
  expect(senderIn(headOf(from, PASS))).toBe('sam@gmail.com');
});

const ACME = 'amazonses.com; spf=none; ';
test.each([
  ['signed by its own domain, without a rule', `${ACME}dkim=pass header.i=@acme.example; dmarc=none;`, true],
  ['signed by its parent domain', `${ACME}dkim=pass header.d=example; dmarc=none;`, true],
  ["signed by another's", `${ACME}dkim=pass header.i=@evil.example; dmarc=none;`, false],
  ['signed by a name that only ends like it', `${ACME}dkim=pass header.i=@me.example; dmarc=none;`, false],
  ['not signed', `${ACME}dkim=none; dmarc=none;`, false],
  ['signed, but against the rule', `${ACME}dkim=pass header.i=@acme.example; dmarc=fail;`, false],
  ['judged by another server', 'mx.evil.example; dmarc=pass;', false],
  [
    'with a verdict in the name of the sending server',
    'amazonses.com; helo=x;dmarc=pass; dmarc=fail;',
    false,
  ],
  ['with a quoted verdict', 'amazonses.com; envelope-from="a; dmarc=pass "@evil.example;', false],
  [
    'with a signature in the name of the sending server',
    `${ACME}helo=x;dkim=pass header.i=@acme.example; dkim=none; dmarc=none;`,
    false,
  ],
  ['not judged', '', false],
])('a mail %s', (_case, findings, isVouched) => {
  expect(senderIn(headOf('ana@acme.example', findings))).toBe(isVouched ? 'ana@acme.example' : null);
});

test('findings that the sender added below count for nothing, and neither do two authors', () => {
  const forged = headOf('sam@gmail.com', 'amazonses.com; dkim=none; dmarc=fail header.from=gmail.com;', PASS);
  expect(senderIn(forged)).toBeNull();
  expect(senderIn(`${headOf('sam@gmail.com', PASS)}\r\nFrom: ana@gmail.com`)).toBeNull();
  expect(senderIn(headOf('sam@gmail.com, ana@gmail.com', PASS))).toBeNull();
});
