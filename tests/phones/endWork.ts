import { afterAll } from '@jest/globals';
import { settle } from './native/network';

// When a test file has ended, the app can load no more modules, but React Native loads its own when they are first
// used. So this waits for all requests, and stops the app's timers.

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
