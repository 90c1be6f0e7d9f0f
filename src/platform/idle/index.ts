import type { WhenIdle } from './types';

export const whenIdle: WhenIdle = () => new Promise((resolve) => requestIdleCallback(() => resolve()));
