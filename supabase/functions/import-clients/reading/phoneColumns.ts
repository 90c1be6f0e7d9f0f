import { plain } from '../words.ts';
import { columnFromTitle, NAME_FIELDS, type Cell } from './titles.ts';

const MOBILE = /\b(?:mobile|mob|cell(?:ular|phone)?|i phone|iphone|movil|celular|whatsapp)\b/;
const SOMEBODY_ELSES =
  /\b(?:spouse|partner|assistant|emergency|tenant|landlord|owner|agent|manager|person)s?\b/;
/** One cell may list several phones: "Phone: … Fax: … Mobile: …". */
const PHONE_LABEL = /\b(phone|mobile|cell|fax|home|work):/i;

/** Which of the client's numbers a column is about: "phone 2" for "Phone 2 - Type" and "Phone 2 - Value". */
const numberOf = ({ words }: Cell) => words.replace(/ (?:type|label|value|number)$/, '');

/** The phone's kind, such as "Mobile". It stands in a column such as "Phone 1 Type", or right before the phone. */
function kindOf(phone: Cell, filled: Cell[]): string {
  const before = filled.slice(0, filled.indexOf(phone)).slice(-1);
  const isKindOf = (kind: Cell, cell: Cell) =>
    kind.field === 'phoneKind' && cell.field === 'phone' && numberOf(kind) === numberOf(cell);
  const kind =
    [...before, ...filled].find((cell) => isKindOf(cell, phone)) ??
    before.find((cell) => cell.field === 'phoneKind' && !filled.some((other) => isKindOf(cell, other)));
  return kind?.text ?? '';
}

/** The first number and e-mail address become the client's defaults, which get the texts and invoices. */
export function bestContactsFirst(filled: Cell[]): Cell[] {
  const cells = filled.flatMap((cell): Cell[] => {
    if (cell.field !== 'phone') return [cell];
    const [unlabelled = '', ...rest] = cell.text.split(PHONE_LABEL);
    const labelled = rest.flatMap((label, at) => (at % 2 ? [] : [[label, rest[at + 1]!.trim()] as const]));
    return [[kindOf(cell, filled), unlabelled] as const, ...labelled]
      .filter(([, text]) => text)
      .map(([label, text]) =>
        /fax/i.test(label)
          ? { ...columnFromTitle(label), text }
          : { ...cell, words: `${cell.words} ${plain(label)}`, text },
      );
  });
  const client = filled.find(({ field }) => NAME_FIELDS.includes(field))?.words ?? '';
  const rankOf = ({ field, words }: Cell) => {
    if (field !== 'phone' && field !== 'email') return 1;
    // If the client's name is in a column "Tenant", then "Tenant phone" is the client's own number.
    const [somebody] = SOMEBODY_ELSES.exec(words) ?? [];
    if (somebody && !client.includes(somebody)) return 2;
    return MOBILE.test(words) ? 0 : 1;
  };
  return cells.toSorted((a, b) => rankOf(a) - rankOf(b));
}
