/*
 * Plays one working day of a driver whose phone records the mileage by itself, from granting the
 * location permission to correcting the trips by hand. The simulated drives run from home past two
 * clients and a shop and back, and the phone is reloaded on the way. The same movements must feed
 * both the job timer, read from the database, and the trip cards on the Mileage page. The steps
 * build on one another, since the later trips and sums come from the earlier drives.
 */
import { expect, test } from 'vitest';
import { HOME } from './support/business.ts';
import { drivingBusiness, placeOf } from './support/drivingBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { driveTo, stay } from './support/drive.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { allowLocation, tripCard } from './support/mileage.ts';

const demo = freshDemo();

/**
 * Counts a visit only once the departure is logged, so an arrival alone is not enough. Sorting by
 * name makes the result independent of the order of the visits.
 */
const VISITED = `select c.name from job_time_logs l join jobs j on j.id = job_id join clients c on c.id = client_id
  where l.user_id = $1 and departed_at is not null order by name`;

// An hour on the road takes minutes on a busy machine.
const patient = { timeout: 600_000 };

test(
  'a phone records the day’s drives by itself, and a stop on the way becomes a trip',
  patient,
  async () => {
    const dee = await drivingBusiness(demo);
    const phone = await dee.deesPhone(true);
    // Location starts out allowed only while the app is open, which is why turning on the
    // recording has to ask for more.
    await phone.setLocation({ isForegroundOnly: true });
    await button(phone, 'Turn on').tap();
    await button(sheet(phone), 'Not now').tap();
    await button(phone, 'Turn on').tap();
    await button(phone, 'Turn on recording').tap();
    await sees(phone, /location needs 'Allow all the time' to record drives/);
    await allowLocation(phone, 'always');
    await sees(phone, 'Keep recording when the phone sleeps');
    await button(sheet(phone), 'Not now').tap();
    await sees(phone, /^Mileage is on\./);
    await expect.poll(() => phone.getByText('Track your drives automatically').count()).toBe(0);

    await driveTo(phone, placeOf('Fay'));
    await stay(phone, 5);
    // The shop is no client's job. It leaves no entry in the job timer and appears as a stop
    // within the trip from Fay to Hugo.
    await driveTo(phone, placeOf('Tool Shed'));
    await stay(phone, 11);
    await phone.reload(); // as if the phone had stopped the app meanwhile
    await button(phone, /^Menu/).waitFor();
    await driveTo(phone, placeOf('Hugo'));
    await stay(phone, 5);
    await driveTo(phone, HOME);
    await stay(phone, 4);
    // The job timer hears of the same fences.
    await expect.poll(() => dee.query(VISITED)).toEqual([{ name: 'Fay' }, { name: 'Hugo' }]);

    await button(phone, /^Menu/).tap();
    await sees(phone, 'On');
    await button(phone, /^Mileage/).tap();
    const trip = (title: string) => tripCard(phone, title);
    await sees(trip('Home → Fay'), 'Home to first job (commuting)');
    await sees(trip('Fay → Hugo'), /^Stop on the way: [01]\.\d+ km not counted$/);
    await sees(trip('Hugo → Home'), /^1[56]\.\d+ km$/);
    await button(phone, 'Yes, a place of business').tap();
    await sees(trip('Home → Fay'), 'Home to first job (place of business)');
    await sees(trip('Hugo → Home'), 'Last job to home (place of business)');
    // Once home counts as a place of business, the first and last drives move from commuting to
    // business, which leaves 0.0 km of commuting.
    await sees(phone, /^Week: business 3[12]\.\d+ km · commuting 0\.0 km$/);

    await button(phone, 'Add a trip').tap();
    await button(sheet(phone), /^To,/).tap();
    await enter(phone.getByLabel('Search clients and addresses'), 'tool');
    await button(sheet(phone), /^Tool Shed/).tap();
    // Holds back the calculated distance until release(), so that 13 is typed while the
    // calculation is still under way. The late answer must not overwrite it, which the field is
    // checked for below.
    const road = demo.backend.faults.next({ path: '/functions/v1/mileage-distances' }, 'late-answer');
    await button(sheet(phone), /, 0?6:\d\d/).tap();
    await sees(sheet(phone), 'Working out the distance…');
    await phone.getByLabel('Kilometres').fill('13');
    road.release();
    // The trip is stored although the phone reads a failure. Saving again must therefore not add a
    // second one.
    demo.backend.faults.next({ method: 'POST', path: '/rest/v1/mileage_trips' }, 'lost-answer');
    await button(sheet(phone), 'Save').tap();
    await sees(sheet(phone), 'Could not save. Check your connection and try again.');
    expect(await phone.getByLabel('Kilometres').inputValue()).toBe('13');
    await button(sheet(phone), 'Save').tap();
    // Each card's title is its first line, and the arrow in it matches every trip. The full list
    // shows the added trip once, in its place between the recorded ones.
    const titles = async () => (await trip('→').allInnerTexts()).map((card) => card.split('\n')[0]);
    await expect.poll(titles).toEqual(['Home → Fay', 'Fay → Hugo', '1 Park Rd → Tool Shed', 'Hugo → Home']);
  },
);
