import type { Locator } from 'playwright-core';
import type { Phone } from './phone.ts';

export const button = (within: Phone | Locator, name: string | RegExp): Locator =>
  within.getByRole('button', { name, exact: true });

/** The sheet or question that lies on top. */
export const sheet = (phone: Phone): Locator => phone.getByRole('dialog').last();

/** Waits until a text is on the screen. */
export const sees = (within: Phone | Locator, text: string | RegExp): Promise<void> =>
  within.getByText(text).filter({ visible: true }).first().waitFor();

/** Puts a finger down on something, and answers how to go on with it. */
export async function touch(phone: Phone, target: Locator) {
  await target.tap({ trial: true });
  const box = (await target.boundingBox())!;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const devtools = await phone.context().newCDPSession(phone);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] });
  return {
    slideTo: (right: number, down = 0) =>
      devtools.send('Input.dispatchTouchEvent', {
        type: 'touchMove',
        touchPoints: [{ x: x + right, y: y + down }],
      }),
    lift: () => devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  };
}

/** Pushes something so many points to the right and down. */
export async function drag(phone: Phone, target: Locator, right: number, down = 0): Promise<void> {
  const finger = await touch(phone, target);
  for (let step = 1; step <= 10; step += 1) await finger.slideTo((right * step) / 10, (down * step) / 10);
  // A finger that is still moving throws the page, and the next tap would only catch it.
  await phone.waitForTimeout(200);
  await finger.slideTo(right, down);
  await finger.lift();
}
