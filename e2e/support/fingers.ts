import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Phone } from './phone.ts';

export const button = (within: Page | Locator, name: string | RegExp): Locator =>
  within.getByRole('button', { name, exact: true });

/** The sheet or question that lies on top. */
export const sheet = (phone: Phone): Locator => phone.getByRole('dialog').last();

/**
 * Waits until every closing sheet is gone, and an opening one has arrived. Call it before typing: until then
 * the old sheet takes the focus back, and the text is lost. Most taps need no such wait.
 */
export async function untilSheetsSettled(phone: Page): Promise<void> {
  const areSettled = async () => {
    // Between two sheets there is none for a moment. So it looks when the app has nothing left to draw.
    await scheduler.postTask(() => {}, { priority: 'background' });
    const sheets = [...document.querySelectorAll('[aria-modal]')];
    // The frame that slides a sheet out lets touches through. A sheet becomes the dialog when it has slid in.
    const isClosing = (one: Element) => {
      const { pointerEvents, opacity } = getComputedStyle(one.parentElement!.parentElement!);
      return pointerEvents === 'none' || opacity === '0';
    };
    return !sheets.some(isClosing) && (sheets.length === 0 || sheets.at(-1)!.role === 'dialog');
  };
  await expect.poll(() => phone.evaluate(areSettled)).toBe(true);
}

/** Types into a field, also right after a sheet has opened or closed. */
export async function enter(field: Locator, text: string): Promise<void> {
  await field.waitFor();
  await untilSheetsSettled(field.page());
  await field.fill(text);
}

/** Waits until a text is on the screen. */
export const sees = (within: Page | Locator, text: string | RegExp): Promise<void> =>
  within.getByText(text).filter({ visible: true }).first().waitFor();

/** How much of the element is in view: 1 is all. */
export const shownShare = (part: Locator) =>
  part.evaluate(
    (element) =>
      new Promise((resolve) => {
        new IntersectionObserver(([seen]) => resolve(seen!.intersectionRatio)).observe(element);
      }),
  );

/**
 * How long a finger rests after each step. With quicker steps, a browser guesses where the finger goes. Then it scrolls
 * too far or not far enough, and goes on when the finger is lifted.
 */
const STEP_MS = 50;

/** Puts a finger down on something. Returns functions that slide and lift it. */
export async function touch(phone: Phone, target: Locator) {
  await target.tap({ trial: true });
  const box = (await target.boundingBox())!;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const devtools = await phone.context().newCDPSession(phone);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
  return {
    async slideTo(right: number, down = 0) {
      const touchPoints = [{ x: x + right, y: y + down }];
      await devtools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints });
      await phone.waitForTimeout(STEP_MS);
    },
    lift: () => devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  };
}

/** Pushes something so many points to the right and down. */
export async function drag(phone: Phone, target: Locator, right: number, down = 0): Promise<void> {
  const finger = await touch(phone, target);
  for (let step = 1; step <= 10; step += 1) await finger.slideTo((right * step) / 10, (down * step) / 10);
  await finger.lift();
}

/**
 * Taps the spot of a button twice, 0.4 seconds apart by the app's clock. The first tap takes the button away. `meanwhile`
 * runs between the taps.
 */
export async function doubleTap(
  phone: Phone,
  target: Locator,
  meanwhile?: () => Promise<void>,
): Promise<void> {
  // Stops the clock, so that the second tap is in time even on a slow machine. The jump ends what is loading, which
  // could move the target.
  await phone.clock.pauseAt((await phone.evaluate(() => Date.now())) + 30_000);
  await target.tap({ trial: true });
  const box = (await target.boundingBox())!;
  const spot = [box.x + box.width / 2, box.y + box.height / 2] as const;
  await phone.touchscreen.tap(...spot);
  await target.waitFor({ state: 'detached' });
  await meanwhile?.();
  await phone.clock.runFor(400);
  await phone.touchscreen.tap(...spot);
  await phone.clock.resume();
}

/** Switches to another app and back. */
export async function leaveAndReturn(phone: Phone): Promise<void> {
  for (const state of ['hidden', 'visible']) {
    await phone.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, state);
  }
}
