import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { composerPhone, inDays } from '../../../tests/support/composer.ts';
import { people } from '../../../tests/support/people.ts';
import { aSeasonalPlan } from '../../../tests/support/records.ts';
import { setCachedRole } from '@/core/identity';
import { ownWordsNotice } from '../../../supabase/functions/_shared/mail/notices';
import { getCachedMessageTemplates } from '../templates/store';
import { loadComposerData } from './load';
import { chooseAudience, chooseChannel, chooseTemplate } from './moves';
import { saveLegacyTemplate, saveTemplate } from './saveTemplate';
import { offeredTemplates } from './templates';
import { emailPreview } from './words';

const backend = freshBackend();
const phone = composerPhone(backend);

test.each([
  ['today', ['Today']],
  ['week', ['Today', 'Sixth day']],
  ['active', ['Today', 'Sixth day', 'Seventh day', 'Overdue']],
  ['seasonal', ['Done']],
  ['all', ['Today', 'Sixth day', 'Seventh day', 'Overdue', 'Done']],
] as const)('the audience "%s"', async (defaultAudience, names) => {
  await phone.client({ name: 'Today' }, { scheduled_date: inDays(0) }, { scheduled_date: inDays(1) });
  await phone.client({ name: 'Sixth day' }, { scheduled_date: inDays(6) });
  await phone.client({ name: 'Seventh day' }, { scheduled_date: inDays(7) });
  const overdue = await phone.client({ name: 'Overdue' }, { scheduled_date: inDays(-9) });
  const done = await phone.client({ name: 'Done' }, { scheduled_date: inDays(0), status: 'completed' });
  await phone.client({ name: 'Archived', archived: true }, { scheduled_date: inDays(0) });
  await backend.insert('seasonal_plans', [
    aSeasonalPlan({ client_id: done.id }),
    aSeasonalPlan({ client_id: overdue.id, billing_status: 'cancelled' }),
  ]);
  const store = await phone.open({ defaultAudience });
  expect(store.get().reachable.map(({ name }) => name)).toEqual(names);
});

test('a visit that the user has unticked stays so when the list is loaded again', async () => {
  const { jobIds } = await phone.client({}, { scheduled_date: inDays(1) }, { scheduled_date: inDays(2) });
  const store = await phone.open({ defaultAudience: 'week' });
  store.set({ selectedJobIds: new Set(jobIds.slice(1)) });
  await loadComposerData(store);
  expect(store.get().bookingsToSend.map(({ id }) => id)).toEqual(jobIds.slice(1));
});

test.each([
  ['a phone alone', { email: null }, 'text'],
  ['an e-mail address alone', { phone: null }, 'email'],
  ['both', {}, 'email'],
])('a message to who has %s begins as %s', async (_case, contact, channel) => {
  const knownContact = await phone.client({ email: 'ada@fern.example', phone: '0412 000 999', ...contact });
  expect((await phone.open({ clientId: knownContact.id, knownContact })).get().channel).toBe(channel);
});

test('a crew member tells the time of the visit in their run, as the owner would', async () => {
  await phone.query('update profiles set home_lat = -27.4, home_lng = 153');
  const place = { lat: -27.4, lng: 153 };
  const visit = { scheduled_date: inDays(5), assigned_to: people.crew.id, duration_minutes: 120 };
  await phone.client(place, { ...visit, sort_order: 1 });
  const second = await phone.client(place, { ...visit, sort_order: 2 });
  await phone.signIn('crew');
  setCachedRole('operator');
  const store = await phone.open({ clientId: second.id });
  chooseTemplate(store, 'bookingConfirmText');
  expect(store.get().body).toMatch(/ on \w+ \d+ \w+ \(~9:3\d am\)/);
});

test.each([
  ['fern@lawns.example', 'We are closed on Friday.', 'Hi Ada,'],
  [null, 'Hi everyone,\n\nwe are closed on Friday.', 'Hi everyone,'],
])(
  'an e-mail is previewed as it will go, asks for answers only if they arrive, and greets once: %s',
  async (email, body, greeting) => {
    await phone.query('update profiles set email = $1', email);
    const { name } = await phone.client({ name: 'Ada Fern (green letterbox)' });
    const store = await phone.open({ defaultAudience: 'all' });
    store.set({ body });
    const business = { business_name: 'Fern & Co', full_name: null, email };
    const mail = ownWordsNotice({ client_name: name!, business }, body, '…');
    expect(emailPreview(store.get())).toBe(mail.body);
    expect(mail.body.includes('just reply')).toBe(!!email);
    expect(mail.body.match(/^Hi .*/gm)).toEqual([greeting]);
  },
);

test('templates follow the channel and the audience', async () => {
  const { id } = await phone.client({}, { scheduled_date: inDays(1) });
  const one = await phone.open({ clientId: id, initialChannel: 'text' });
  expect(offeredTemplates(one.get()).join()).toBe(
    'own,blank,onWay,late,rain,bookingConfirmText,dayBeforeText',
  );

  const group = await phone.open({ defaultAudience: 'today' });
  chooseChannel(group, 'email');
  chooseAudience(group, 'week');
  expect(group.get().template).toBe('booking');
  chooseChannel(group, 'text');
  chooseAudience(group, 'today');
  expect(offeredTemplates(group.get())).not.toContain('dayBeforeText');
  chooseTemplate(group, 'rain');
  chooseAudience(group, 'all');
  expect(group.get()).toMatchObject({ template: 'own', body: '' });
});

const storedTemplates = async () =>
  (await phone.query('select message_templates from profiles where id = $1', people.owner.id))[0]
    .message_templates;

test('500 characters are saved for that channel, 501 are refused', async () => {
  const store = await phone.open({});
  chooseTemplate(store, 'holiday');
  store.set({ body: 'a'.repeat(501) });
  await saveTemplate(store);
  expect(store.get().templateError).toBe('Saved messages must be 500 characters or fewer.');
  store.set({ body: ` ${'b'.repeat(500)} ` });
  await saveTemplate(store);
  expect(await storedTemplates()).toEqual({ composer_email_holiday: 'b'.repeat(500) });

  const next = await phone.open({});
  chooseTemplate(next, 'holiday');
  expect(next.get().body).toBe('b'.repeat(500));
});

test('a save keeps what another phone saved between its read and its write', async () => {
  const store = await phone.open({});
  const WRITE = { method: 'PATCH', path: '/rest/v1/profiles' };
  const stalled = backend.faults.next(WRITE, 'stall');
  const saving = saveLegacyTemplate(store, 'day_before', 'Mine');
  await vi.waitUntil(() => backend.faults.requests(WRITE).length);
  await phone.query(`update profiles set message_templates = '{"eta_now": "Theirs"}'`);
  stalled.release();
  expect(await saving).toBeNull();
  expect(getCachedMessageTemplates()).toEqual({ eta_now: 'Theirs', day_before: 'Mine' });

  await saveLegacyTemplate(store, 'day_before', null);
  expect(await storedTemplates()).toEqual({ eta_now: 'Theirs' });
  setCachedRole('office');
  expect(await saveLegacyTemplate(store, 'eta_now', null)).toContain('Only the business owner');
});
