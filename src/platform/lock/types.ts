/**
 * Runs tasks of one name one after another, also those of other tabs: for reading a stored text, changing
 * it and storing it again. A task must not ask for its own name, or both wait for ever.
 */
export type Exclusively = <T>(name: string, task: () => Promise<T>) => Promise<T>;
