/**
 * Runs tasks with the same name one after another, even across tabs. Use it to read, change and store a text. A task
 * must not start another one with its own name and wait for it: both would wait for ever.
 */
export type Exclusively = <T>(name: string, task: () => Promise<T>) => Promise<T>;
