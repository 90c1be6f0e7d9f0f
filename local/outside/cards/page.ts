import { html } from 'hono/html';

const STYLE = `
  body { max-width: 30rem; margin: 0 auto; padding: 1rem; font: 1rem/1.5 system-ui, sans-serif; }
  label, select { display: block; box-sizing: border-box; width: 100%; margin: 0.25rem 0 1rem; }
  select, button { padding: 0.75rem; font: inherit; }
  article { margin: 1rem 0; padding: 1rem; border: 1px solid #ccc; border-radius: 0.5rem; }
  [role=alert] { color: #b00020; }
`;

export function page(
  title: string,
  content: unknown,
  about = 'A stand-in for the card processor. No money moves.',
) {
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${title}</title>
        <style>
          ${STYLE}
        </style>
      </head>
      <body>
        <small>${about}</small>
        <h1>${title}</h1>
        ${content}
      </body>
    </html>`;
}
