import type { WhenIdle } from './types';

const hasAnEnd = ({ effect }: Animation) => effect?.getComputedTiming().endTime !== Infinity;

export const whenIdle: WhenIdle = async () => {
  const running = document.getAnimations().filter(hasAnEnd);
  await Promise.allSettled(running.map(({ finished }) => finished));
};
