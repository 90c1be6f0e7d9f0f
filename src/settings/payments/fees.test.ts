/*
 * Checks both ways of changing who pays the card fees: `absorbCardFees`, which also moves the
 * default for new clients, and `applyFeesToAll`, which leaves that default alone. The tests look
 * at the stored flags, the number of requests, the toasts and the default in the settings store.
 */
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import { people } from '../../../tests/support/people';
import { aClient, aJob, anInvoice } from '../../../tests/support/records';
import { t } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { absorbCardFees, applyFeesToAll } from './fees';

const backend = freshBackend();
const phone = ownerSettings(backend);
const ownerId = people.owner.id;
const absorb = () => absorbCardFees(ownerId, settingsStore().editProfile);
const passesByDefault = () => settingsStore().get().profile.default_pass_fees;

async function flags(table: 'clients' | 'jobs', ids: string[]): Promise<(boolean | null)[]> {
  const column = table === 'clients' ? 'pass_fees' : 'pass_fees_to_client';
  // Sorts the rows by their place in `ids`, so that the flags can be compared with a plain array.
  const { rows } = await backend.regions.AU.db.query(
    `select ${column} as passes from ${table} where id = any ($1) order by array_position($1, id)`,
    [ids],
  );
  return rows.map(({ passes }) => passes);
}

test('who pays the card fee changes for every client and open visit, with as many requests for 500 as for 3', async () => {
  // The client is archived to show that archived clients are changed as well.
  const client = aClient({ pass_fees: true, archived: true });
  const invoice = anInvoice({ client_id: client.id });
  const visit = (fields = {}) => aJob({ client_id: client.id, pass_fees_to_client: true, ...fields });
  // The visit with null has no setting of its own yet, and must receive one like the others.
  const open = [visit(), visit({ pass_fees_to_client: null }), visit()];
  // A completed visit and one already on an invoice are past changing, so both must keep their
  // true.
  const over = [visit({ status: 'completed' }), visit({ invoice_id: invoice.id })];
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [invoice]);
  await backend.insert('jobs', [...open, ...over]);
  const ids = [...open, ...over].map(({ id }) => id);
  // The bulk change must leave `updated_at` as it is, because other writes use it to notice
  // conflicts.
  const version = (await phone.read(ids[0]!)).updated_at;

  expect(await absorb()).toBe('done');
  const requests = backend.faults.requests().length;
  expect(await flags('clients', [client.id])).toEqual([false]);
  expect(await flags('jobs', ids)).toEqual([false, false, false, true, true]);
  expect((await phone.read(ids[0]!)).updated_at).toBe(version);

  await backend.insert(
    'jobs',
    Array.from({ length: 500 }, () => visit({ pass_fees_to_client: false })),
  );
  // Clears the recorded requests, so that the next count covers only the change with 500 more
  // visits.
  backend.faults.reset();
  await applyFeesToAll(ownerId, true);
  expect(backend.faults.requests()).toHaveLength(requests);
  expect(phone.toasts).toEqual([t('settings.feesUpdateDonePass')]);
  // The three open visits went from false back to true, and the other two were true throughout.
  expect(await flags('jobs', ids)).toEqual(Array(5).fill(true));
});

test.each(['clients', 'jobs'])('a change that doesn’t reach the %s isn’t announced', async (table) => {
  phone.edit({ default_pass_fees: true });
  // The fault strikes twice, once for each of the two changes below. With `jobs`, the clients have
  // already been updated when the failure comes, and it still has to be reported.
  backend.faults.next({ method: 'PATCH', path: `/rest/v1/${table}` }, { status: 500 }, { times: 2 });
  // The default is set to false while the change runs, and has to be true again after the failure.
  expect([await absorb(), passesByDefault()]).toEqual(['failed', true]);
  await applyFeesToAll(ownerId, false);
  expect(phone.toasts).toEqual(Array(2).fill(t('settings.updateFeesFailed')));
});

test('an owner who thinks better of it changes nothing', async () => {
  const client = aClient({ pass_fees: true });
  await backend.insert('clients', [client]);
  phone.ask.mockResolvedValue(false);
  // Declining restores the default too, but returns `cancelled`, so that it can be told from a
  // failure.
  expect([await absorb(), passesByDefault()]).toEqual(['cancelled', true]);
  await applyFeesToAll(ownerId, false);
  expect(await flags('clients', [client.id])).toEqual([true]);
});
