import type { TextKey } from '@/i18n/messages';

/** What the tour shows, in this order. Each step's id is also the place on the screen that it is about. */
export const STEPS = [
  { id: 'bank', title: 'bankFeed.step1Title', body: 'bankFeed.step1Body' },
  { id: 'summary', title: 'bankFeed.step2Title', body: 'bankFeed.step2Body' },
  { id: 'matched', title: 'bankFeed.step3Title', body: 'bankFeed.step3Body' },
  { id: 'needsYes', title: 'bankFeed.step4Title', body: 'bankFeed.step4Body' },
  { id: 'notify', title: 'bankFeed.step5Title', body: 'bankFeed.step5Body' },
  { id: 'else', title: 'bankFeed.step6Title', body: 'bankFeed.step6Body' },
  { id: 'closure', title: 'bankFeed.step7Title', body: 'bankFeed.step7Body' },
  { id: 'end', title: 'bankFeed.endTitle', body: 'bankFeed.endBodyLinkAbove' },
] as const satisfies { id: string; title: TextKey; body: TextKey }[];

export type StepId = (typeof STEPS)[number]['id'];

export const LAST_STEP = STEPS.length - 1;

/** The next step. Skips "needsYes" when no payment needs an answer. */
export const stepAfter = (step: number, needsYes: number): number =>
  STEPS[step + 1]?.id === 'needsYes' && needsYes === 0 ? step + 2 : step + 1;
