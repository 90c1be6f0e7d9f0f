import { expect, onTestFinished, test, vi } from 'vitest';
import { partsByModel } from './byModel.ts';
import { entriesIn } from './entries.ts';

const HEADING = 'Name\tAddress\tPhone\tEmail\tDay\tFrequency\tNotes';

const numbers = Array.from({ length: 1000 }, (_, i) => `0412 555 ${String(i).padStart(3, '0')}`);
const LONG = ['Monday', ...numbers.map((number, i) => `Client ${i}: ${number}`)].join('\r\n');

/** A model that writes down the clients below the line of "=====", with the last weekday that it sees. */
async function careful(_instruction: string, content: object[]): Promise<string> {
  const { text } = content[0] as { text: string };
  const [day] = (text.match(/^\w+day$/gm) ?? []).slice(-1);
  const rows = text
    .split(/^=====.*\n/m)
    .at(-1)!
    .matchAll(/^(Client \d+): (.*)$/gm);
  return [HEADING, ...rows.map(([, name, phone]) => `${name}\t\t${phone}\t\t${day}`)].join('\n');
}

test('a long list goes in pieces, and a heading holds for all of them', async () => {
  const parts = await partsByModel(LONG, careful, 1);
  expect(parts.length).toBeGreaterThan(5);
  const entries = parts.flatMap((part) => entriesIn(part, 'AU'));
  expect(entries.map(({ phones }) => phones)).toEqual(numbers.map((number) => [number.replaceAll(' ', '')]));
  expect(entries.filter(({ weekday }) => weekday !== 1)).toEqual([]);
});

test('what the model fails to read, or has no time for, stays together as it is', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => warn.mockRestore());
  const model = vi
    .fn(careful)
    .mockRejectedValueOnce(new Error('Busy'))
    .mockRejectedValueOnce(new Error('Busy'));
  const parts = await partsByModel(LONG, model, 0.2);
  expect(model).toHaveBeenCalledTimes(4);
  const kinds = parts.map((part) => (part.startsWith(HEADING) ? 'table' : 'text'));
  expect(kinds).toEqual(['text', 'table', 'table', 'text']);
  const found = parts.flatMap((part) => part.match(/0412 555 \d+/g));
  expect(found).toEqual(numbers);
});

test('a line without an end takes no longer than many', async () => {
  const line = '0491570077 '.repeat(10_000).trim();
  expect(await partsByModel(line, async () => '', 1)).toEqual([line]);
}, 5000);

const MAIL = `Hi Kim, the two that you take over:
Susan 12 Elm St 0491 570 077 gate 4417
Dev 5 Elm St 0491 570 078 dev@example.com
Neil, 0491 570 099, neil@example.com`;
const susan = 'Susan\t12 Elm St\t0491 570 077\t\t\t\tgate 4417';
const dev = 'Dev\t5 Elm St\t0491 570 078\tdev@example.com';
const table = (...rows: string[]) => [HEADING, ...rows].join('\n');

test('a table that breaks off is not taken, though its clients have nothing but addresses', async () => {
  const list = 'Susan 12 Elm St\nDev 5 Elm St\nNeil 7 Oak Rd';
  expect(await partsByModel(list, async () => table('Susan\t12 Elm St'), 1)).toEqual([list]);
});

test.each([
  ['leaves out the sender', table(susan, dev), true],
  ['stands between remarks', `Here you are:\n\n${table(susan, dev)}\n\nShall I sort them?`, true],
  ['is drawn with lines', table('---\t---', susan, dev).replace(/^|\t|$/gm, '|'), true],
  ['leaves out a client too', table(susan), false],
  ['has a number that nobody wrote', table(susan, dev.replace('078', '079')), false],
  ['has an address that nobody wrote', table(susan, dev.replace('dev@', 'dave@')), false],
  ['is none', "I'm sorry, but I can't help with that.", false],
])('a table that %s', async (_what, answer, isTaken) => {
  const parts = await partsByModel(MAIL, async () => answer, 1);
  if (!isTaken) expect(parts).toEqual([MAIL]);
  else
    expect(parts.flatMap((part) => entriesIn(part, 'AU'))).toMatchObject([
      { name: 'Susan', phones: ['0491570077'], notes: ['gate 4417'] },
      { name: 'Dev', phones: ['0491570078'], emails: ['dev@example.com'], notes: [] },
    ]);
});
