import { expect, onTestFinished, test, vi } from 'vitest';
import { entriesIn } from './entries.ts';
import { meaningsByModel } from './titlesByModel.ts';

const FILE = `Rep,Spot,Party,Ring,Worth,Rhythm of bills
Sam Hill,"9 Elm St, Ware",Ray Moss,0412 555 302,$40,Monthly
Jo Fox,"1 Elm St, Ware",Una Reid,0412 555 305,$50,Weekly`;
const [ray, una] = ['Ray Moss', 'Una Reid'].map((name) => expect.objectContaining({ name }));
const [sam, jo] = ['Sam Hill', 'Jo Fox'].map((name) => expect.objectContaining({ name }));

test('the model tells the client from the seller, and sees no phones', async () => {
  const model = vi
    .fn()
    .mockResolvedValue(
      'Rep\tOther column\nSpot\tService address\nParty\tName\nRhythm of bills\tOther column',
    );
  const entries = entriesIn(FILE, 'AU', await meaningsByModel(FILE, model));
  expect(entries).toEqual([ray, una]);
  expect(entries[0]).toMatchObject({
    address: '9 Elm St, Ware',
    phones: ['0412555302'],
    notes: ['Rep: Sam Hill', 'Worth: $40', 'Rhythm of bills: Monthly'],
  });
  const [, [{ text }]] = model.mock.lastCall as [string, [{ text: string }]];
  expect(text).toContain('Party\tRay Moss');
  expect(text).not.toContain('555');
});

test.each([
  ['is no table', async () => 'Party: Name\nI hope that this helps!'],
  ['names nobody', async () => 'Rep\tOther column\nParty\tOther column'],
  ['never comes', async () => Promise.reject(new Error('Busy'))],
])('the rules read the heading when an answer %s', async (_case, model) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => warn.mockRestore());
  expect(entriesIn(FILE, 'AU', await meaningsByModel(FILE, model))).toEqual([sam, jo]);
});
