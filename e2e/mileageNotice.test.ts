import { expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { drivingBusiness } from './support/drivingBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, leaveAndReturn, sees } from './support/fingers.ts';
import { allowLocation, turnOnRecording } from './support/mileage.ts';
import { untilSignedOut, signIn, signOut } from './support/signIn.ts';

const demo = freshDemo();

test('a phone that may no longer record says so once, and goes on as soon as it may', async () => {
  const dee = await drivingBusiness(demo);
  const phone = await dee.deesPhone(true);
  const warnings = async () => (await phone.notices()).filter(({ id }) => id === 'mileage-stopped');
  const isReady = () =>
    phone.evaluate(() => !!localStorage.getItem('phone.fences')?.includes('tavrel-mileage-start-fence'));
  await turnOnRecording(phone);
  await expect.poll(isReady).toBe(true);

  await signOut(phone);
  await untilSignedOut(phone);
  await expect.poll(isReady).toBe(false);
  await signIn(phone, 'dee@dees.example');
  await expect.poll(isReady).toBe(true);
  expect(await warnings()).toEqual([]);

  await fromMenu(phone, 'Mileage');
  await sees(phone, 'Day total');
  await allowLocation(phone, 'in use');
  await expect.poll(warnings).toMatchObject([{ title: 'Mileage stopped recording: tap to fix' }]);
  await sees(phone, "Not recording: location needs 'Allow all the time'.");
  await leaveAndReturn(phone);
  await allowLocation(phone, 'always');
  await expect.poll(() => phone.getByText(/^Not recording/).count()).toBe(0);
  expect(await warnings()).toHaveLength(1);

  await button(phone, 'Back').tap();
  await phone.setOnline(false);
  await fromMenu(phone, 'Mileage');
  await sees(phone, 'Could not load your trips. Check your connection and try again.');
  await phone.setOnline(true);
  await button(phone, 'Retry').tap();
  await sees(phone, 'Day total');
});
