import { expect, test } from 'vitest';
import { type InvoiceItem, itemsToSend } from './invoiceItems.ts';

/** Reads items such as "Mowing 60, Edging 20*". "*" marks another visit's work, and "#" a support code. */
const itemsIn = (text: string): InvoiceItem[] =>
  text.split(', ').map((item) => {
    const [, description, price, mark] = /^(.+) (\d+)([*#]?)$/.exec(item)!;
    return {
      description: description!,
      price: Number(price),
      ...(mark === '*' && { source_job_id: 'another-visit' }),
      ...(mark === '#' && { quantity: 1, unit_price: Number(price), support_code: '01_019' }),
    };
  });

const textOf = (items: InvoiceItem[]): string =>
  items
    .map(
      (item) => `${item.description} ${item.price}${item.source_job_id ? '*' : item.support_code ? '#' : ''}`,
    )
    .join(', ');

function visitOf(text: string) {
  const [first, ...extra_items] = itemsIn(text);
  const price = extra_items.reduce((sum, extra) => sum + Number(extra.price), Number(first!.price));
  return { service_type: first!.description, price, extra_items };
}

test.each([
  ['has the new name', 'Mowing 60', 'Mowing 60', 'Hedge trim 60', 'Hedge trim 60'],
  ['keeps a typed name at the new price', 'Front lawn 60', 'Mowing 60', 'Mowing 75', 'Front lawn 75'],
  [
    'keeps all of a line that the visit has as before',
    'Mowing 60, Edging 20#',
    'Mowing 60, Edging 20',
    'Hedge trim 60, Edging 20',
    'Hedge trim 60, Edging 20#',
  ],
  [
    'keeps the mark of more work of the same name',
    'Mowing 60, Mowing 25*',
    'Mowing 60, Mowing 25',
    'Hedge trim 60, Mowing 30',
    'Hedge trim 60, Mowing 30*',
  ],
  [
    'bills the visit’s own work alone',
    'Mowing 60, Mowing 25*',
    'Mowing 60, Mowing 25',
    'Mowing 65',
    'Mowing 65',
  ],
  [
    'comes to the visit’s price, also where lines were typed with each other’s names',
    'Edging 60, Mowing 20',
    'Mowing 60, Edging 20',
    'Mowing 70, Edging 20',
    'Edging 70, Mowing 20',
  ],
  ['keeps a note', 'Mowing 60, Gate was locked 0', 'Mowing 60', 'Mowing 75', 'Mowing 75, Gate was locked 0'],
  [
    'goes without a line that was taken off',
    'Edging 20',
    'Mowing 0, Edging 20',
    'Mowing 0, Edging 25',
    'Edging 25',
  ],
])('a draft whose visit has changed since %s: %s', (_case, drafted, former, now, expected) => {
  const visit = { ...visitOf(now), drafted_work: visitOf(former) };
  expect(textOf(itemsToSend(visit, itemsIn(drafted)))).toBe(expected);
});

test('a draft is sent as it was typed while its visit stays as it was', () => {
  const drafted = itemsIn('Front and back lawn 60, Gate was locked 0');
  expect(itemsToSend(visitOf('Mowing 60'), drafted)).toBe(drafted);
});
