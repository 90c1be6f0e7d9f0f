import { expect, test } from 'vitest';
import { insertRows, type Row } from '../local/rows.ts';
import { termsFromPlan } from '../supabase/functions/_shared/contracts/terms.ts';
import type { Json } from '../src/core/database.ts';
import { someTerms } from '../tests/support/contracts.ts';
import { aContract } from '../tests/support/records.ts';
import { showSeasons } from './support/clientList.ts';
import { seasonalBusiness, type SeasonalBusiness } from './support/seasonalBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();

/** Dana's draft for Gil's season. */
async function draftForGil(dana: SeasonalBusiness): Promise<void> {
  const [found] = await dana.query<{ plan: Row<'seasonal_plans'> }>(
    'select to_jsonb(p) as plan from seasonal_plans p where user_id = $1 and id = $2',
    dana.gilsPlanId,
  );
  const { user_id, client_id, id: seasonal_plan_id } = found!.plan;
  const terms = { ...someTerms(), ...termsFromPlan(found!.plan) } as unknown as Json;
  const draft = aContract({
    user_id,
    client_id,
    seasonal_plan_id,
    terms,
    title: 'Service agreement: Mowing',
  });
  await insertRows(demo.backend.regions.US.db, 'contracts', [draft]);
}

/** Closes a season's sheet, and loads the list anew. */
async function reloadSeasons(phone: Phone): Promise<void> {
  await button(sheet(phone), 'Close').tap();
  await button(phone, /^All/).tap();
  await button(phone, /^Seasonal/).tap();
}

test('a client signs the mailed contract, and ends the season by cancelling in time', async () => {
  const dana = await seasonalBusiness(demo);
  await draftForGil(dana);
  const phone = await dana.phoneOf('Dana');
  await showSeasons(phone);
  await button(phone, /^Gil Park/).tap();
  const contract = () => button(sheet(phone), /^Service agreement: Mowing/);
  await contract().tap();
  await button(phone, 'Send').tap();
  await button(phone, 'Send by email').tap();
  await sees(phone, 'Contract emailed to Gil Park.');

  const { outbox, db } = demo.backend.regions.US;
  const [mail] = outbox.list().filter(({ to }) => to === 'gil_park@clients.example');
  const gil = await demo.newPhone('US');
  await gil.goto(/http\S+/.exec(mail!.body)![0]);
  await sees(gil, 'The season price is $450.00');
  // On paper, Safari cuts lines in two where a page ends within a flex box.
  await gil.emulateMedia({ media: 'print' });
  const boxes = await gil.getByText('The season price is $450.00').evaluate((text) => {
    const around: string[] = [];
    for (let box = text.parentElement; box; box = box.parentElement)
      around.push(getComputedStyle(box).display);
    return around;
  });
  expect(new Set(boxes)).toEqual(new Set(['block']));
  await gil.emulateMedia({ media: null });
  await enter(gil.getByLabel('Type your full name'), 'Gil Park');
  demo.backend.faults.next({ at: 'US', body: '"accept"' }, 'lost-answer');
  await button(gil, 'Accept').tap();
  await sees(gil, /^Accepted on .* by Gil Park\. You can cancel without penalty until midnight/);
  expect(await gil.getByRole('alert').count()).toBe(0);

  await reloadSeasons(phone);
  await button(phone, /^Gil Park/).tap();
  await sees(contract(), /^Signed .* by Gil Park$/);
  await contract().tap();
  await button(phone, 'View').tap();
  await sees(phone, /^They can cancel until midnight at the end of /);
  await button(sheet(phone), 'Back').tap();

  await button(gil, 'Cancel').tap();
  await button(gil, 'Cancel agreement').tap();
  await sees(gil, /^You cancelled this agreement/);

  await reloadSeasons(phone);
  await button(phone, 'Ended (1)').tap();
  await sees(phone, 'Ended early');
  await button(phone, /^Gil Park/).tap();
  await sees(contract(), /^Client cancelled /);
  await contract().tap();
  await button(phone, 'View').tap();
  await sees(phone, /^Refund any payment within 10 business days/);
  const { rows } = await db.query(
    `select (select count(*)::integer from jobs where seasonal_plan_id = $1 and status = 'pending' and not archived) as visits,
       (select paused_by from payment_authorities where client_id = $2)`,
    [dana.gilsPlanId, dana.clientId('Gil Park')],
  );
  expect(rows).toEqual([{ visits: 0, paused_by: 'client' }]);
});
