import { html } from 'hono/html';
import { REGIONS, type Region, type RegionSetup } from '../region.ts';
import type { OutboxMessage } from './outbox.ts';

const STYLE = `
  body { max-width: 40rem; margin: 0 auto; padding: 1rem; font: 1rem/1.5 system-ui, sans-serif; }
  article { margin: 1rem 0; padding: 1rem; border: 1px solid #ccc; border-radius: 0.5rem; }
  article, a { overflow-wrap: anywhere; }
  h2 { margin: 0.25rem 0; font-size: 1.1rem; }
  p { margin: 0; white-space: pre-wrap; }
  iframe { width: 100%; height: 40rem; border: 0; }
  small { color: #555; }
`;

const KINDS: Record<OutboxMessage['kind'], string> = {
  email: 'E-mail',
  sms: 'Text',
  push: 'Notice',
  chat: 'Chat message',
};

export function outboxPage(regions: Record<Region, RegionSetup>) {
  const messages = REGIONS.flatMap((region) =>
    regions[region].outbox.list().map((message) => ({ ...message, region })),
  ).sort((a, b) => b.sentAt.localeCompare(a.sentAt));

  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>Outbox</title>
        <style>
          ${STYLE}
        </style>
      </head>
      <body>
        <h1>Outbox</h1>
        ${messages.length ? messages.map(article) : html`<p>Nothing was sent since the start.</p>`}
      </body>
    </html>`;
}

function article(message: OutboxMessage & { region: Region }) {
  const { region, kind, to, sentAt, subject, body, from, cc, replyTo, mailbox, files } = message;
  const head = [
    from && `From ${from}`,
    mailbox && `sent by the owner's own mailbox`,
    cc && `copy to ${cc}`,
    replyTo && `replies to ${replyTo}`,
    files?.length && `with ${files.join(', ')}`,
  ].filter(Boolean);
  return html`<article>
    <small>${KINDS[kind]} to ${to}, ${region}, ${new Date(sentAt).toLocaleString()}</small>
    ${head.length > 0 && html`<br /><small>${head.join(', ')}</small>`}
    ${subject && html`<h2>${subject}</h2>`}
    <p>${withLinks(body)}</p>
    ${
      kind === 'sms' &&
      html`<form method="post" action="/outbox/${message.id}">
        <input name="reply" required aria-label="The client's reply" />
        <button>Reply as the client</button>
      </form>`
    }
    ${
      mailbox &&
      html`<form method="post" action="/mailboxes/${region}/${mailbox.kind}/stop">
        <button name="email" value="${mailbox.email}">Let this mailbox send no more</button>
      </form>`
    }
    ${
      message.html &&
      html`<details>
        <summary>As HTML</summary>
        <iframe sandbox title="The e-mail as HTML" srcdoc="${message.html}"></iframe>
      </details>`
    }
  </article>`;
}

/** Web addresses become links; a full stop or bracket after one is not part of it. */
function withLinks(text: string) {
  return text
    .split(/(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)\]}'])/)
    .map((part, index) => (index % 2 ? html`<a href="${part}">${part}</a>` : part));
}
