import { afterAll } from '@jest/globals';

// The app's regular work would go on while the next file runs, without the modules of its own, and fail that file.
const { setInterval: start } = globalThis;
const timers: ReturnType<typeof start>[] = [];

globalThis.setInterval = ((...args: Parameters<typeof start>) => {
  const timer = start(...args);
  timers.push(timer);
  return timer;
}) as typeof start;

afterAll(() => timers.forEach((timer) => clearInterval(timer)));
