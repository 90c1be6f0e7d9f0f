import { format } from 'node:util';
import { afterEach, expect } from '@jest/globals';

// React reports a crash, a bad key or a text outside <Text> with `console.error`.
const errors: string[] = [];

console.error = (...args: unknown[]) => {
  const text = format(...args);
  // The app's own timers and requests change its state at any time, as on a phone.
  if (!/not wrapped in act|not configured to support act|overlapping act/.test(text)) errors.push(text);
};

// If an event starts the app, the phone hands it to a task as soon as the code is loaded. If the task is defined only
// later, the event is lost.
const { warn } = console;
console.warn = (...args: unknown[]) => {
  const text = format(...args);
  if (text.startsWith('TaskManager')) errors.push(text);
  else warn(...args);
};

/** Fails with the errors that were reported since the last call. `where` names what was going on. */
export function expectNoErrors(where: string): void {
  expect(errors.splice(0).map((error) => `${where}: ${error}`)).toEqual([]);
}

afterEach(() => expectNoErrors('By the end of the test'));
