import { beforeEach, expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, doubleTap, drag, leaveAndReturn, sees, sheet } from './support/fingers.ts';
import { card, clientsListed, jobAction, expectListed, planTheDay, stepDays, tab } from './support/home.ts';
import { setUpGst, finish, invoiceWizard, sendButton, sendBy } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';
import { signIn, signOut } from './support/signIn.ts';

const demo = freshDemo();
let sam: UsualBusiness;
let phone: Phone;

const MORNING = 'Nora Lee Ivy Gus Omar Pia Bo Zoe';

beforeEach(async () => {
  sam = await usualBusiness(demo);
  phone = await sam.phoneOf('Sam');
  await expectListed(phone).toBe(MORNING);
  // Once the team is shown, the jobs are up to date.
  await button(phone, 'Tom (2)').waitFor();
});

const earned = (amount: number) =>
  expect.poll(() => phone.innerText('body')).toContain(`Earned today\n$${amount}\n`);

const done = (client: string) => button(card(phone, client), /^done$/i).tap();

async function todaysJob(client: string) {
  const [job] = await sam.query<{
    id: string;
    status: string;
    notes: string;
    started_at: Date;
    completed_at: Date;
  }>(
    'select * from jobs where user_id = $1 and client_id = $2 and scheduled_date = $3',
    sam.clientId(client),
    sam.days.date(0),
  );
  return job!;
}
const statusOf = (client: string) => expect.poll(async () => (await todaysJob(client)).status);

test('the morning shows who does what, and where', async () => {
  await tab(phone, 'Pending (8)').waitFor();
  await sees(phone, 'Booked (9): $720');
  await earned(70);
  expect(await phone.getByRole('heading', { level: 1 }).allInnerTexts()).toEqual([
    "SAM'S RUN",
    "TOM'S RUN",
    'UNASSIGNED',
  ]);
  const { y, height } = (await button(card(phone, 'Nora'), 'Done').boundingBox())!;
  expect(y + height).toBeLessThan(844);

  await button(phone, 'Tom (2)').tap();
  await expectListed(phone).toBe('Bo');
  await button(phone, 'All (9)').tap();

  await button(phone, 'Show map').tap();
  await sees(phone, "Everyone's runs");
  await phone.reload();
  await sees(phone, "Everyone's runs");
  await button(phone, 'Kim. Completed stop').waitFor();
  // Two, as each client also has a pin on the map.
  for (const client of MORNING.split(' ')) expect(await button(phone, client).count()).toBe(2);
  await phone.getByTestId('home-panel-bar').tap();

  await tab(phone, 'By crew').tap();
  await sees(phone, '2 invoices still owed · $180');
  const toms = phone.getByTestId(`crew-card-${sam.ids.Tom}`);
  await sees(toms, 'Margin: $50');
  await toms.tap();
  await expectListed(phone).toBe('Bo');
});

test('a job that is started, noted and then finished without a network arrives whole', async () => {
  await drag(phone, card(phone, 'Nora').getByText('Mowing'), 120);
  await button(card(phone, 'Nora'), 'Start').first().tap();
  await phone.getByRole('alert').waitFor();
  await expect.poll(async () => (await todaysJob('Nora')).started_at).not.toBeNull();
  await phone.reload();
  await button(card(phone, 'Nora'), /^Stop/).first().waitFor();

  await card(phone, 'Nora').getByText('Gate code 4417').tap();
  await sheet(phone).getByRole('textbox').fill('Gate code 5528');
  await button(phone, 'SAVE').tap();
  await expect.poll(async () => (await todaysJob('Nora')).notes).toBe('Gate code 5528');

  await phone.setOnline(false);
  // The return loads the day anew. That shows the offline mark, which moves the cards.
  await leaveAndReturn(phone);
  await sees(phone, 'OFFLINE NOTES');
  await done('Nora');
  await sees(phone, 'Job Complete');
  await phone.clock.fastForward(15_000);
  await sees(phone, 'OFFLINE NOTES • 1 PENDING');
  await stepDays(phone, 7);
  await expectListed(phone).toMatch(/^(Nora Gus|Gus Nora)$/);
  await planTheDay(phone, 'Go to Today');

  await phone.setOnline(true);
  await statusOf('Nora').toBe('completed');
  const { notes, started_at, completed_at } = await todaysJob('Nora');
  expect([notes, completed_at > started_at]).toEqual(['Gate code 5528', true]);
  await phone.getByText(/OFFLINE NOTES|SYNC/).waitFor({ state: 'hidden' });
  await earned(130);
});

test('a double tap on Done leaves the job that moves up under the finger open', async () => {
  await doubleTap(phone, button(card(phone, 'Omar'), 'Done'));
  await statusOf('Omar').toBe('completed');
  await done('Zoe');
  await expectListed(phone).toBe('Nora Lee Ivy Gus Pia Bo');
});

test.each([
  ['Skip', 'Weather'],
  ['Delete Job', 'Delete All Future'],
])('a double tap on %s chooses nothing of what opens under the finger', async (action, choice) => {
  await button(card(phone, 'Nora'), 'Job actions').tap();
  await doubleTap(phone, button(sheet(phone), action));
  await button(sheet(phone), choice).tap({ trial: true });
  await button(sheet(phone), 'Cancel').tap();
  await statusOf('Nora').toBe('pending');
});

test('a double tap on Delete Job meets no card while its question waits for the signal', async () => {
  const signal = Promise.withResolvers<void>();
  await button(card(phone, 'Nora'), 'Job actions').tap();
  await phone.route('**/rest/v1/jobs?*', async (route) => {
    await signal.promise;
    await route.continue();
  });
  await doubleTap(phone, button(sheet(phone), 'Delete Job'));
  signal.resolve();
  await button(sheet(phone), 'Delete All Future').waitFor();
  expect(await clientsListed(phone)).toContain('Nora');
});

test('a double tap on SAVE of a note presses nothing on the card beneath', async () => {
  await card(phone, 'Nora').getByText('Gate code 4417').tap();
  await doubleTap(phone, button(phone, 'SAVE'));
  await done('Zoe');
  await expectListed(phone).toBe('Nora Lee Ivy Gus Omar Pia Bo');
});

test('a card counts a photo from the editor, and one that had to wait for the signal', async () => {
  const buffer = await phone.screenshot();
  async function addFromGallery() {
    const choosing = phone.waitForEvent('filechooser');
    await button(sheet(phone), 'Gallery').tap();
    await (await choosing).setFiles({ name: 'hedge.png', mimeType: 'image/png', buffer });
  }
  await jobAction(phone, 'Lee', 'Edit Job');
  await button(sheet(phone), 'Date, repeat, photos and more').tap();
  await addFromGallery();
  await button(sheet(phone), 'Cancel').tap();
  await sees(card(phone, 'Lee'), 'Photos (1)');

  await jobAction(phone, 'Lee', 'Photos');
  await phone.setOnline(false);
  await addFromGallery();
  await sees(sheet(phone), '1 photo waiting to upload');
  await button(sheet(phone), 'Close').tap();
  await sees(card(phone, 'Lee'), '1 waiting to upload');
  await phone.setOnline(true);
  await sees(card(phone, 'Lee'), 'Photos (2)');
  await expect.poll(() => card(phone, 'Lee').innerText()).not.toContain('waiting');
});

test('a finished job is swiped to mark it paid', async () => {
  await done('Lee');
  await tab(phone, 'Completed (2)').tap();
  await drag(phone, card(phone, 'Lee').getByText('Hedging'), 120);
  await button(card(phone, 'Lee'), 'Paid').tap();
  await expect.poll(() => todaysJob('Lee')).toMatchObject({ payment_status: 'paid' });
});

test('work that was paid ahead is counted, and earns nothing today', async () => {
  await sees(card(phone, 'Ivy'), 'PREPAID');
  await done('Ivy');
  await sees(phone, '+$55 prepaid');
  expect(await sam.query('select used_visits from prepaid_balances where user_id = $1')).toEqual([
    { used_visits: 1 },
  ]);
  await done('Gus');
  await sees(phone, 'Visit 4 of 10 completed');
  await earned(70);
});

test('a skipped visit comes back, and one that was skipped elsewhere is not billed', async () => {
  await jobAction(phone, 'Pia', /^Skip/);
  await button(sheet(phone), 'No Access').tap();
  await tab(phone, 'Skipped (2)').tap();
  await jobAction(phone, 'Pia', /^Restore/);
  await tab(phone, 'Pending (8)').tap();
  await statusOf('Pia').toBe('pending');

  await sam.query(
    `update jobs set status = 'skipped' where user_id = $1 and client_id = $2`,
    sam.clientId('Lee'),
  );
  await button(card(phone, 'Lee'), 'Invoice').tap();
  await sees(phone, 'This visit changed on another device');
  await expectListed(phone).not.toContain('Lee');
  expect(await phone.getByRole('dialog').count()).toBe(0);
});

test('the run is rearranged and optimised around a locked time', async () => {
  const [omar, pia, lee] = await Promise.all(['Omar', 'Pia', 'Lee'].map(todaysJob));
  const handle = (id: string) => phone.getByTestId(`reorder-drag-${id}`);
  await jobAction(phone, 'Omar', 'Lock at a time');
  await phone.getByTestId('lock-time-input').fill('14:30');
  await phone.getByTestId('lock-save').tap();
  await sees(card(phone, 'Omar'), /14:30|2:30/);
  await sheet(phone).waitFor({ state: 'detached' }); // its end scrolls back to the card

  await planTheDay(phone, 'Reorder');
  await phone.getByTestId(`reorder-locked-${omar!.id}`).waitFor();
  await handle(pia!.id).tap({ trial: true });
  const [from, to] = [await handle(pia!.id).boundingBox(), await handle(lee!.id).boundingBox()];
  await drag(phone, handle(pia!.id), 0, to!.y - from!.y - 10);
  await phone.getByTestId('reorder-save').tap();
  await sees(phone, 'Run reordered');
  await phone.reload();
  await expectListed(phone).toBe('Nora Pia Lee Ivy Gus Omar Bo Zoe');

  const before = await clientsListed(phone);
  await planTheDay(phone, /^Optimi/);
  await expectListed(phone).not.toBe(before);
  expect((await clientsListed(phone)).split(' ').sort()).toEqual(before.split(' ').sort());
  await sees(card(phone, 'Omar'), /14:30|2:30/);
});

test('finished work waits for its invoice, can be undone, and the goal is celebrated once', async () => {
  await setUpGst(sam);
  await done('Nora');
  await button(card(phone, 'Zoe'), 'Invoice').tap();
  await sendButton(phone).waitFor();
  await button(invoiceWizard(phone), 'Close').tap();
  await tab(phone, 'Completed (3)').tap();
  await sees(phone, '3 jobs to invoice · $220');
  await jobAction(phone, 'Zoe', /^Undo/);
  await earned(130);

  await tab(phone, /^Pending/).tap();
  await done('Omar');
  await sees(phone, 'Daily goal earned! 🎉');
  await statusOf('Omar').toBe('completed');
  await phone.reload();
  await button(phone, 'Tom (2)').waitFor();
  await earned(310);
  expect(await phone.getByTestId('confetti').count()).toBe(0);

  await tab(phone, 'Completed (3)').tap();
  await sees(phone, '3 jobs to invoice · $310');
  await button(card(phone, 'Omar'), /invoice/i).tap();
  await sendBy(phone, /^Email(?! \+)/);
  await button(phone.getByRole('dialog'), 'Continue').tap();
  await finish(phone, 'Invoice Sent!');
  await sees(phone, '2 jobs to invoice · $130');
});

test('route stops are finished and undone all at once', async () => {
  await stepDays(phone, 1);
  await button(phone, /MARK ALL DONE/).tap();
  await button(sheet(phone), /done/i).tap();
  await sees(phone, '3 stops completed');
  await button(phone, /UNDO ALL/).tap();
  await button(sheet(phone), /undo/i).tap();
  await sees(phone, '3 stops reverted');
  await phone.getByTestId('run-date').tap();
  await button(phone, 'Next month').tap();
  await button(phone, /\b15\b/)
    .first() // on the 14th, the run's own date is a 15th too
    .tap();
  await sees(phone.getByTestId('run-date'), /\b15\b/);
  await planTheDay(phone, 'Go to Today');
  await expectListed(phone).toBe(MORNING);
});

test('closing the day leads to what was left over yesterday', async () => {
  for (const client of MORNING.split(' ')) await done(client);
  await sees(phone, 'All runs complete!');
  await button(phone, 'CLOSE DAY').tap();
  await phone.getByTestId('eod-row-pending').tap();
  await sheet(phone).getByText('Yan').tap();
  await phone.getByRole('dialog', { name: 'Yan' }).waitFor();
  await button(sheet(phone), /^(Close|Cancel)$/)
    .last()
    .tap();
  await expectListed(phone).toBe('Yan');
});

test('the office works the cards without seeing the day’s money', async () => {
  // Ana uses the owner's phone, which still holds his figures.
  await signOut(phone);
  await signIn(phone, 'ana@sams.example');
  await done('Lee');
  await statusOf('Lee').toBe('completed');
  await tab(phone, 'Completed (2)').tap();
  await sees(phone, '2 of 8 done');
  expect(await phone.innerText('body')).not.toMatch(/Earned|Booked|to invoice ·/);
});
