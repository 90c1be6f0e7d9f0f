import { expect, test, vi } from 'vitest';

test('older browsers get the same answers', async () => {
  const words = ['b', 'a', 'ab', '😀', '\uD83D', 'x\uDE00\uD83D', ''];
  const answers = () => [
    words.toReversed(),
    [-9, -2, 0, 3, 9].flatMap((at) => [0, 1, 9].map((count) => words.toSpliced(at, count, 'new', 'er'))),
    Map.groupBy(words, (word, index) => word.length || index),
    words.map((word) => word.toWellFormed()),
  ];
  const newer = answers();
  const owners = [Map, Array.prototype, String.prototype];
  const names = ['groupBy', 'toReversed', 'toSpliced', 'toWellFormed'];
  const taken = owners.flatMap((owner) =>
    names.flatMap((name) => {
      const own = Object.getOwnPropertyDescriptor(owner, name);
      return own && Reflect.deleteProperty(owner, name)
        ? [() => Object.defineProperty(owner, name, own)]
        : [];
    }),
  );
  expect(answers).toThrow(TypeError);
  vi.resetModules();
  await import('./olderBrowsers');
  const older = answers();
  for (const giveBack of taken) giveBack();
  expect(taken).toHaveLength(4);
  expect(older).toEqual(newer);
});
