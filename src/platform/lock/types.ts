/**
 * Runs tasks with the same name one after another, even across tabs. Use it to read, change and store a text. A task
 * must not pass its own name again, or both wait for ever.
 */
export type Exclusively = <T>(name: string, task: () => Promise<T>) => Promise<T>;
