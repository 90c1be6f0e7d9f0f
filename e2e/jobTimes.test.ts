import { beforeEach, expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { jobAction, untilRunShown, tab } from './support/home.ts';
import { firstCrewBusiness, type FirstCrewBusiness } from './support/firstCrewBusiness.ts';

const demo = freshDemo();

let joy: FirstCrewBusiness;
let kit: string;

beforeEach(async () => {
  joy = await firstCrewBusiness(demo);
  kit = await joy.hireKit();
});

test('the owner corrects when a crew member left, who sees it but can change nothing', async () => {
  const [arrived, left] = [joy.days.moment(0, 0), joy.days.moment(0, 40)];
  await joy.query(
    `with done as (
      update jobs j set status = 'completed', started_at = $2, completed_at = $3
      from clients c where c.id = client_id and j.user_id = $1 and c.name = 'Bea' returning j.id
    )
    insert into job_time_logs (user_id, job_id, worker_id, arrived_at, departed_at)
    select $1, id, $4, $2, $3 from done`,
    arrived,
    left,
    kit,
  );

  const joys = await demo.phoneOfUser(joy.Joy, joy.tzid);
  await untilRunShown(joys);
  await tab(joys, /^Completed/).tap();
  await jobAction(joys, 'Bea', 'Job times');
  await sees(sheet(joys), 'Timer · automatic');
  await button(sheet(joys), /^Left 7:40/).tap();
  await enter(joys.getByRole('textbox', { name: /^Left time/ }), '7:55 a.m.');
  await button(sheet(joys), 'Save').tap();
  await sees(joys, /took\s55m/);

  const kits = await demo.phoneOfUser(kit, joy.tzid);
  await untilRunShown(kits);
  await jobAction(kits, 'Bea', 'Job times');
  await sees(sheet(kits), 'Timer · started automatically, stopped by hand');
  expect(await button(sheet(kits), /^Left 7:55/).isDisabled()).toBe(true);
  expect(await button(sheet(kits), /^Clear/).count()).toBe(0);
});
