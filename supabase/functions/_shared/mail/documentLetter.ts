import type { ClientDocument, Party } from '../documents/wire.ts';
import { present } from '../documents/formatters.ts';
import { type Block, button, greeting, heading, letterOf, paragraph, table } from './letter.ts';

const ACTIONS = { accept: 'View and accept', pay: 'View and pay' };

const partyText = ({ name, details }: Party) => [name, ...details].join('\n');

/** The mail with an invoice or a quote: `opening`, a link to its page, the whole document, and `closing`. */
export function documentLetter(
  document: ClientDocument,
  opening: string,
  viewUrl: string,
  closing?: Block | null,
): Block {
  const { title, kind, standing, from, to, facts, lines, breakdown, total, sections, action } = document;
  return letterOf(
    present([
      greeting(to.name),
      paragraph(opening),
      standing && paragraph(standing.text),
      button(action ? ACTIONS[action] : `View ${kind}`, viewUrl),
      heading(title),
      paragraph(partyText(from)),
      paragraph(`${to.label}: ${partyText(to)}`),
      table(facts),
      table([
        ...lines.map(({ description, detail, amount }) => ({
          label: detail ? `${description} (${detail})` : description,
          value: amount,
        })),
        ...breakdown,
        { ...total, isBold: true },
      ]),
      ...sections.flatMap((section) => [heading(section.heading), ...section.paragraphs.map(paragraph)]),
      paragraph(`All your invoices and visits: ${new URL('portal', viewUrl)}`),
      closing,
    ]),
  );
}
