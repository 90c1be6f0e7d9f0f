import { decodeHTML } from 'entities';

// No alternative of this pattern reads on past the next "<". If one did, a mail full of "<" would take minutes.
const PIECES = /<(\/?)([a-z][a-z\d]*)[^<>]*>|<[!?][^<>]*>|[^<]+|</gi;
// Not "head": many mails never close it.
const HIDDEN = ['title', 'xml', 'style', 'script'];
const LINES = /^(?:br|p|div|table|tr|li|h\d|blockquote)$/;

/** The text of an HTML mail, with tabs between the cells of a table. */
export function plainText(html: string): string {
  let text = '';
  let hidden = '';
  for (const [piece, closing, name = ''] of html.matchAll(PIECES)) {
    const tag = name.toLowerCase();
    if (hidden) hidden = closing && tag === hidden ? '' : hidden;
    else if (HIDDEN.includes(tag)) hidden = closing ? '' : tag;
    else if (LINES.test(tag)) text += '\n';
    else if (closing && /^t[dh]$/.test(tag)) text += '\t';
    else if (!tag && !/^<[!?]/.test(piece)) text += piece.replace(/\s+/g, ' ');
  }
  return decodeHTML(text)
    .replace(/[ \u00A0]+/g, ' ')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n');
}
