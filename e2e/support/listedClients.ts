import { randomUUID } from 'node:crypto';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { insertRows } from '../../local/rows.ts';
import type { Demo } from './demo.ts';
import type { UsualBusiness } from './usualBusiness.ts';

/**
 * Four more clients for Sam. Hal Cook owes the two sent invoices, and has a visit at his "Rental" in 20 days and
 * one at home in 21. Vic Ward has AutoPay and no e-mail, Una Reid only a name. Add them before a phone is opened.
 */
export async function addListedClients(sam: UsualBusiness) {
  const user_id = sam.ids.Sam;
  const ids = { Hal: randomUUID(), Vic: randomUUID() };
  const home = { address_text: '12 Elm St', lat: -33.8958, lng: 151.17724 };
  const rental = { id: randomUUID(), address_text: '5 Oak Rd', lat: -33.8971, lng: 151.16856 };
  const visit = (day: number, { address_text, lat, lng }: typeof home) => ({
    user_id,
    client_id: ids.Hal,
    service_type: 'Mowing',
    price: 60,
    scheduled_date: sam.days.date(day),
    assigned_to: user_id,
    location_address: address_text,
    lat,
    lng,
  });

  const clients = [
    { id: ids.Hal, name: 'Hal Cook', ...home, phone: '0412 555 200', email: 'hal@clients.example' },
    { id: ids.Vic, name: 'Vic Ward', address_text: '7 Oak Rd', phone: '0412 555 201', autopay_limit: 120 },
    { name: 'Zed Young', address_text: '30 Elm St', email: 'zed@clients.example' },
    { name: 'Una Reid' },
  ];
  await sam.add(
    'clients',
    clients.map((client) => ({ ...client, user_id })),
  );
  await sam.add('client_properties', [{ ...rental, user_id, client_id: ids.Hal, label: 'Rental' }]);
  await sam.add('jobs', [{ ...visit(20, rental), property_id: rental.id }, visit(21, home)]);
  await sam.query('update invoices set client_id = $2 where user_id = $1', ids.Hal);
  await sam.add('payment_authorities', [
    {
      merchant_id: user_id,
      client_id: ids.Vic,
      max_amount: 120,
      max_amount_cents: 12_000,
      platform_customer_id: 'cus_vic',
      platform_payment_method_id: 'pm_vic',
    },
  ]);
  return ids;
}

export type ListedClients = Awaited<ReturnType<typeof addListedClients>>;

const CENTRE = { lat: -33.87, lng: 151.0 };

/**
 * Returns the id of Max, who has "Client 0001" to "Client 2000", with numbers that end as their names do. The first
 * eight have no position, the ninth lives 3,000 km away, and the others within 40 km.
 */
export async function maxsBusiness(demo: Demo, tzid: string): Promise<string> {
  const setup = demo.backend.regions.AU;
  const max = { email: 'max@maxs.example', full_name: 'Max', role: 'admin' } as const;
  const [id] = (await createAccounts(setup, [max], DEMO_PASSWORD)) as [string];
  const clients = Array.from({ length: 2000 }, (_, i) => {
    const number = String(i + 1).padStart(4, '0');
    return { user_id: id, name: `Client ${number}`, phone: `041255${number}`, ...placeOf(i) };
  });
  await inTransaction(setup.db, async (tx) => {
    await createBusiness(tx, { business_name: 'Max’s Lawns', country: 'AU', tzid }, [{ ...max, id }]);
    await insertRows(tx, 'clients', clients);
  });
  return id;
}

function placeOf(i: number) {
  if (i < 8) return {};
  if (i === 8) return { address_text: '1 Far Rd, Kalgoorlie', lat: -30.75, lng: 119.47 };
  const degrees = 0.35 * Math.sqrt(i / 2000);
  return {
    address_text: `${i} Long Rd, Sydney`,
    lat: CENTRE.lat + Math.sin(i * 2.4) * degrees,
    lng: CENTRE.lng + Math.cos(i * 2.4) * degrees,
  };
}
