import { Temporal } from 'temporal-polyfill';
import { beforeAll, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { composerPhone, inDays, ZONE } from '../../../tests/support/composer.ts';
import { people } from '../../../tests/support/people.ts';
import { addBillingColumns, addRental } from '../../../tests/support/properties.ts';
import { aBookingMail, aJob } from '../../../tests/support/records.ts';
import { getBusinessToday } from '@/core/businessDay';
import { loadNotify, type NotifyQuery } from './loadNotify';

vi.mock('@/clients/properties/billingSwitch', () => ({ PROPERTY_BILLING_ENABLED: true }));

const backend = freshBackend();
const phone = composerPhone(backend);
const HOME = { lat: -27.5, lng: 153 };
const FAILS = { status: 500 };
/** Only the requests for the lists: the log's requests come at any time. */
const LISTS = /^\/rest\/v1\/(jobs|clients|client_properties|profiles)$/;

beforeAll(async () => {
  await addBillingColumns(backend);
  await phone.query(
    `update profiles set default_start_time = '07:00', home_lat = $1, home_lng = $2, message_templates = $3`,
    HOME.lat,
    HOME.lng,
    { day_before: 'See you tomorrow', booking_confirmation: 7 },
  );
});

const load = (query: Partial<NotifyQuery> = {}) =>
  loadNotify({ businessId: people.owner.id, clientsMode: false, today: getBusinessToday(), ...query });

test('the pending visits of 14 days are listed, with the times of their whole runs', async () => {
  const usual = { ...HOME, name: 'Bea' };
  const done = { scheduled_date: inDays(1), status: 'completed', duration_minutes: 60 } as const;
  const ada = await phone.client({ ...HOME, name: '' }, done, { scheduled_date: inDays(14) });
  const bea = await phone.client(
    { ...usual, use_whatsapp: true, address_text: ' 5 Oak Rd ' },
    { scheduled_date: inDays(13), fixed_start_time: '09:30' },
    { scheduled_date: inDays(1), sort_order: 1 },
  );
  await phone.client({ ...usual, archived: true }, { scheduled_date: inDays(2) });

  const { visits, clients, ticked, profile } = await load();
  const common = { clientId: bea.id, name: 'Bea', address: '5 Oak Rd', useWhatsapp: true, siteEmail: false };
  expect(visits).toMatchObject([
    { ...common, date: inDays(1), eta: expect.stringMatching(/^08:0/), etaExact: false, runOrder: 1 },
    { ...common, date: inDays(13), eta: '09:30', etaExact: true },
  ]);
  expect(clients.map(({ clientId, name, nextVisit }) => [clientId, name, nextVisit])).toEqual([
    [ada.id, 'Unnamed', null],
    [bea.id, 'Bea', inDays(1)],
  ]);
  expect(ticked).toEqual([]);
  expect(profile).toEqual({
    zone: 'Australia/Brisbane',
    businessName: 'Fern & Co',
    savedTemplates: { day_before: 'See you tomorrow' },
  });
});

test('a late run has no estimates that are over, but the times that were agreed', async () => {
  const today = inDays(0);
  const stop = { scheduled_date: today, duration_minutes: 60 };
  await phone.client(
    HOME,
    { ...stop, sort_order: 1, fixed_start_time: '07:00' },
    { ...stop, sort_order: 2 },
    { ...stop, sort_order: 3 },
    { scheduled_date: inDays(6) },
  );
  setClock(`${today}T08:30[${ZONE}]`);
  const { visits } = await load();
  const [agreed, ...estimates] = visits.sort(
    (a, b) => a.date.localeCompare(b.date) || a.runOrder - b.runOrder,
  );
  expect(agreed).toMatchObject({ eta: '07:00', etaExact: true });
  expect(estimates.map(({ eta }) => eta?.slice(0, 3))).toEqual([undefined, '09:', '07:']);
});

test('the clients of a late run are told when they would be reached from now on', async () => {
  const today = inDays(0);
  const stop = { scheduled_date: today, duration_minutes: 60, assigned_to: people.crew.id };
  await phone.client(HOME, { ...stop, sort_order: 1 }, { ...stop, sort_order: 2 });
  setClock(`${today}T10:30[${ZONE}]`);
  const etas = (await load()).visits.sort((a, b) => a.runOrder - b.runOrder).map(({ eta }) => eta);
  expect(etas).toEqual([expect.stringMatching(/^10:3/), expect.stringMatching(/^11:[34]/)]);
});

const todayAt = (time: string) =>
  Temporal.ZonedDateTime.from(`${inDays(0)}T${time}[${ZONE}]`)
    .toInstant()
    .toString();

test('while the crew is still at a visit that takes longer, the next clients are told times after it', async () => {
  const today = inDays(0);
  const stop = { scheduled_date: today, duration_minutes: 60, assigned_to: people.office.id };
  await phone.client(
    HOME,
    { ...stop, sort_order: 1, started_at: todayAt('07:10') },
    { ...stop, sort_order: 2 },
    { ...stop, sort_order: 3 },
  );
  setClock(`${today}T09:00[${ZONE}]`);
  const etas = (await load()).visits.sort((a, b) => a.runOrder - b.runOrder).map(({ eta }) => eta);
  expect(etas).toEqual([null, expect.stringMatching(/^09:0/), expect.stringMatching(/^10:[01]/)]);
});

test('a late crew comes from its last visit, not from home', async () => {
  const stop = { scheduled_date: inDays(0), assigned_to: people.stranger.id };
  // Some 33 km away
  await phone.client(
    { ...HOME, lat: HOME.lat - 0.3 },
    { ...stop, sort_order: 1, status: 'completed', completed_at: todayAt('09:55') },
  );
  await phone.client(HOME, { ...stop, sort_order: 2 });
  setClock(`${inDays(0)}T11:00[${ZONE}]`);
  expect((await load()).visits).toMatchObject([{ eta: expect.stringMatching(/^11:[45]/) }]);
});

test('moved visits are listed and ticked whatever their day and status', async () => {
  const { jobIds } = await phone.client(
    {},
    { scheduled_date: inDays(40) },
    { scheduled_date: inDays(-3), status: 'completed' },
  );
  await phone.client({}, { scheduled_date: inDays(1) });
  const { visits, ticked } = await load({ jobIds });
  expect(visits.map(({ jobId }) => jobId).sort()).toEqual([...jobIds].sort());
  expect([...ticked].sort()).toEqual([...jobIds].sort());
  expect(await load({ jobIds, clientsMode: true })).toMatchObject({
    visits: [{ date: inDays(1) }],
    ticked: [],
  });
});

test('a visit is marked as told while our latest text about it named its present day', async () => {
  const { id: client_id, jobIds } = await phone.client({}, { scheduled_date: inDays(3) });
  const marks = [];
  for (const [minute, day] of [inDays(3), inDays(5), inDays(5)].entries()) {
    const sent_at = `2025-01-01T08:0${minute}:00+00:00`;
    const about = { user_id: people.owner.id, client_id, job_id: jobIds[0], visit_date: day };
    const text = { ...about, direction: 'out', kind: 'reminder', body: '', sent_at } as const;
    await backend.insert('sms_messages', [{ ...text, status: minute === 2 ? 'failed' : 'delivered' }]);
    marks.push((await load()).visits[0]!.confirmedAt);
  }
  await phone.query('update jobs set scheduled_date = $1 where id = $2', inDays(5), jobIds[0]);
  marks.push((await load()).visits[0]!.confirmedAt);
  expect(marks).toEqual(['2025-01-01T08:00:00+00:00', null, null, '2025-01-01T08:01:00+00:00']);
});

test.each([
  ['delivered', true],
  ['bounced', false],
] as const)('a visit whose booking e-mail was %s counts as told: %s', async (status, isTold) => {
  const next = { scheduled_date: inDays(3) };
  const { id: client_id, user_id, jobIds } = await phone.client({}, next);
  const mail = aBookingMail({ ...next, id: jobIds[0]!, user_id, client_id }, { status });
  await backend.insert('email_queue', [mail]);
  expect((await load()).visits[0]!.confirmedAt).toBe(isTold ? mail.sent_at : null);
});

test('a list that fails is an error; without the profile there are only no times', async () => {
  await phone.client(HOME, { scheduled_date: inDays(1), fixed_start_time: '09:30' });
  backend.faults.next({ path: '/rest/v1/businesses' }, FAILS);
  const { visits, profile } = await load();
  expect([visits[0]?.eta, profile]).toEqual([null, undefined]);
  for (const path of ['/rest/v1/clients', '/rest/v1/jobs']) {
    backend.faults.next({ path }, FAILS);
    await expect(load()).rejects.toThrow();
  }
  await expect(load({ businessId: null })).rejects.toThrow();
});

test('a property with a contact of its own is marked, and each property when they cannot be read', async () => {
  const { id } = await phone.client({});
  const [rented, plain] = [
    await addRental(backend, { client_id: id }),
    await addRental(backend, { client_id: id }),
  ];
  await phone.query(
    'update client_properties set emails = $1 where id = $2',
    JSON.stringify([{ label: null, email: 'tenant@mail.example', is_default: true }]),
    rented.id,
  );
  const places = [rented.id, plain.id, null];
  const jobs = places.map((property_id, index) =>
    aJob({ client_id: id, property_id, scheduled_date: inDays(index) }),
  );
  await backend.insert('jobs', jobs);
  const marks = async () => (await load()).visits.map(({ siteEmail }) => siteEmail);

  expect(await marks()).toEqual([true, false, false]);
  backend.faults.next({ path: '/rest/v1/client_properties' }, FAILS);
  expect(await marks()).toEqual([true, true, false]);
});

test('50 visits take as many requests as 5', async () => {
  const visits = (count: number) =>
    Array.from({ length: count }, (_, index) => ({ scheduled_date: inDays(index % 14) }));
  async function requestsFor(query: Partial<NotifyQuery>) {
    const seen = () => backend.faults.requests({ path: LISTS }).length;
    const before = seen();
    await load(query);
    return seen() - before;
  }
  const { jobIds: few } = await phone.client({}, ...visits(5));
  const upcoming = await requestsFor({});
  const moved = await requestsFor({ jobIds: few });
  const { jobIds: many } = await phone.client({}, ...visits(50));
  expect([await requestsFor({}), await requestsFor({ jobIds: many })]).toEqual([upcoming, moved]);
});
