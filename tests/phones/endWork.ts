import { afterAll } from '@jest/globals';
import { settle } from './native/network';

// Once its file has ended, the app can load no more modules, and React Native loads its own when they are first used. So
// the app's requests are answered before, and what it has put off until later never begins.

let isOver = false;

for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = globalThis[name] as typeof setTimeout;
  const startOwn = (task: (...args: unknown[]) => void, ...rest: [number?, ...unknown[]]) => {
    const timer = start((...args) => (isOver ? clearTimeout(timer) : task(...args)), ...rest);
    return timer;
  };
  Object.assign(globalThis, { [name]: startOwn });
}

afterAll(async () => {
  await settle();
  isOver = true;
});
