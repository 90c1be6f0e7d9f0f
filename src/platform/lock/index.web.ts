import type { Exclusively } from './types';

export const exclusively: Exclusively = (name, task) => navigator.locks.request(name, task);
