import type { Exclusively } from './types';

const lastOf = new Map<string, Promise<unknown>>();

export const exclusively: Exclusively = (name, task) => {
  const run = (lastOf.get(name) ?? Promise.resolve()).then(task, task);
  lastOf.set(name, run);
  return run;
};
