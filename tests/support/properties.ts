import { randomUUID } from 'node:crypto';
import type { NewRow } from '../../local/rows.ts';
import type { TestBackend } from './backend.ts';
import { aClient } from './records.ts';

/** Adds the address "Rental" to a new client, or to the one that the fields name. */
export async function addRental(backend: TestBackend, fields: Partial<NewRow<'client_properties'>> = {}) {
  const client = aClient();
  const property = {
    id: randomUUID(),
    user_id: client.user_id,
    client_id: client.id,
    label: 'Rental',
    address_text: '5 Oak Rd, Enmore',
    lat: -33.9,
    lng: 151.17,
    archived: false,
    ...fields,
  };
  if (!fields.client_id) await backend.insert('clients', [client]);
  await backend.insert('client_properties', [property]);
  return property;
}

/** A client's properties as the backend has them, the oldest first. */
export async function propertiesOf({ regions }: TestBackend, clientId: string) {
  const sql = 'select * from client_properties where client_id = $1 order by created_at';
  return (await regions.AU.db.query(sql, [clientId])).rows;
}

/** Adds what a backend needs to bill properties apart from their clients. Ours doesn't have it yet. */
export async function addBillingColumns({ regions }: TestBackend): Promise<void> {
  await regions.AU.db.query(`alter table client_properties
    add billing_name text, add invoice_email text, add invoice_delivery text, add pass_fees boolean,
    add autopay_enabled boolean not null default true, add phones jsonb, add emails jsonb;
    select private.protect('client_properties',
      '{billing_name, invoice_email, invoice_delivery, pass_fees, autopay_enabled, phones, emails}')`);
}
