import type { WhenIdle } from './types';

export const whenIdle: WhenIdle = async () => {
  await Promise.allSettled(document.getAnimations().map(({ finished }) => finished));
};
