import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { exclusively as onPhone } from './index.ts';
import { exclusively as inBrowser } from './index.web.ts';

test.each([
  ['phone', onPhone],
  ['browser', inBrowser],
])(
  '%s: no change is lost between reading and writing, also after one that failed',
  async (_side, exclusively) => {
    let stored = 0;
    const add = () =>
      exclusively('sum', async () => {
        const read = stored;
        await pause(1);
        stored = read + 1;
        return stored;
      });
    const failing = exclusively('sum', () => Promise.reject(new Error('no')));
    const answers = Promise.all([add(), add(), add()]);

    await expect(failing).rejects.toThrow('no');
    expect(await answers).toEqual([1, 2, 3]);
  },
);
