import { Buffer } from 'node:buffer';
import { type Mail, oneLine, quotedName, unsubscribeHeaders } from './service.ts';

// A mail as mailboxes take it: RFC 5322 text, with its parts in base64.

export interface Attachment {
  name: string;
  type: string;
  bytes: Uint8Array;
}

const CRLF = '\r\n';

/** Replies go to the sender. Check the addresses before: a line break in one would start another header. */
export function mimeOf(mail: Mail, sender: string, attachments: Attachment[]): string {
  const { senderName, to, cc, subject, text, html, unsubscribeUrl } = mail;
  const words = [partOf('text/plain; charset=utf-8', text)];
  if (html) words.push(partOf('text/html; charset=utf-8', html));
  const body = multipart('alternative', words);
  const head = [
    `From: ${isPlain(senderName) ? quotedName(senderName) : encoded(senderName)} <${sender}>`,
    `To: ${to}`,
    cc && `Cc: ${cc}`,
    `Subject: ${isPlain(subject) ? subject : encoded(subject)}`,
    `Date: ${new Date().toUTCString().replace('GMT', '+0000')}`,
    ...Object.entries(unsubscribeUrl ? unsubscribeHeaders(unsubscribeUrl) : {}).map(
      ([name, value]) => `${name}: ${value}`,
    ),
    'MIME-Version: 1.0',
  ];
  const files = attachments.map(({ name, type, bytes }) =>
    partOf(type, bytes, `Content-Disposition: attachment; filename="${name}"`),
  );
  return [...head.filter(Boolean), files.length ? multipart('mixed', [body, ...files]) : body].join(CRLF);
}

const partOf = (type: string, content: string | Uint8Array, ...headers: string[]) =>
  [
    `Content-Type: ${type}`,
    'Content-Transfer-Encoding: base64',
    ...headers,
    '',
    Buffer.from(content as string)
      .toString('base64')
      .replace(/.{76}/g, `$&${CRLF}`),
  ].join(CRLF);

function multipart(kind: 'alternative' | 'mixed', parts: string[]): string {
  const boundary = `=_${crypto.randomUUID()}`;
  const lines = parts.flatMap((part) => [`--${boundary}`, part]);
  return [`Content-Type: multipart/${kind}; boundary="${boundary}"`, '', ...lines, `--${boundary}--`].join(
    CRLF,
  );
}

/** Whether the text is plain ASCII and fits on one line. */
const isPlain = (text: string) => /^[ -~]{0,70}$/.test(text) && !text.includes('=?');

/** An encoded word has at most 75 characters, and must not split a letter. */
function encoded(text: string): string {
  const words = [''];
  for (const letter of oneLine(text)) {
    if (Buffer.byteLength(words.at(-1)! + letter) > 45) words.push('');
    words[words.length - 1] += letter;
  }
  return words.map((word) => `=?UTF-8?B?${Buffer.from(word).toString('base64')}?=`).join(`${CRLF} `);
}
