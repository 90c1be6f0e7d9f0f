import { randomUUID } from 'node:crypto';
import { addBookingClients } from './bookingClients.ts';
import type { Demo } from './demo.ts';
import { takeCards } from './invoiceWizard.ts';
import { addListedClients, maxsBusiness } from './listedClients.ts';
import { usualBusiness, type UsualBusiness } from './usualBusiness.ts';

const THREE_WEEKS_AGO = -21;

/**
 * Sam's business with all its clients, charging GST and taking cards at his own cost. The next number is 1203.
 * Finished three weeks ago and not invoiced are Hal Cook's Mowing (60) and Hedging (75), and Vic Ward's Mowing (95),
 * Hedging (150) and Weeding (70). Kit Noble's quote 1101, "Deck wash" for 400, expired yesterday.
 */
export async function invoicingBusiness(demo: Demo) {
  const sam = await usualBusiness(demo);
  // First, as it gives Hal every document that exists.
  const { Hal, Vic } = await addListedClients(sam);
  await addBookingClients(sam);
  await takeCards(sam);
  await sam.query(`update clients set stripe_customer_id = 'cus_vic' where user_id = $1 and id = $2`, Vic);
  await sam.add('jobs', [
    finishedVisit(sam, Hal, 'Mowing', 60),
    finishedVisit(sam, Hal, 'Hedging', 75),
    finishedVisit(sam, Vic, 'Mowing', 95),
    finishedVisit(sam, Vic, 'Hedging', 150),
    finishedVisit(sam, Vic, 'Weeding', 70),
  ]);
  return { ...sam, Hal, Vic, ...(await addKit(sam)) };
}

export type InvoicingBusiness = Awaited<ReturnType<typeof invoicingBusiness>>;

/**
 * Returns the id of Max, who shows his bank details but has neither confirmed his tax nor sent an invoice. His "Client
 * 0001" has an e-mail address and a finished Mowing of 50.
 */
export async function addMaxBeforeInvoicing(demo: Demo, sam: UsualBusiness): Promise<string> {
  const max = await maxsBusiness(demo, sam.tzid);
  const { db } = demo.backend.regions.AU;
  await db.query(
    `update profiles set bank_name = 'Harbour Bank', bank_bsb = '062-000', bank_account = '12345678',
       show_bank_on_invoices = true where id = $1`,
    [max],
  );
  const { rows } = await db.query<{ id: string }>(
    `update clients set email = 'first@clients.example' where user_id = $1 and name = 'Client 0001' returning id`,
    [max],
  );
  await sam.add('jobs', [
    { ...finishedVisit(sam, rows[0]!.id, 'Mowing', 50), user_id: max, assigned_to: max },
  ]);
  return max;
}

const finishedVisit = (
  { ids, days }: UsualBusiness,
  client_id: string,
  service_type: string,
  price: number,
) => ({
  user_id: ids.Sam,
  assigned_to: ids.Sam,
  client_id,
  service_type,
  price,
  scheduled_date: days.date(THREE_WEEKS_AGO),
  status: 'completed' as const,
  completed_at: days.moment(THREE_WEEKS_AGO, 60),
});

async function addKit(sam: UsualBusiness) {
  const { ids, days } = sam;
  const [Kit, kitsQuoteId] = [randomUUID(), randomUUID()];
  await sam.add('clients', [
    {
      id: Kit,
      user_id: ids.Sam,
      name: 'Kit Noble',
      address_text: '3 Ash St, Enmore',
      phone: '0412 555 202',
      email: 'kit@clients.example',
      lat: -33.901,
      lng: 151.171,
    },
  ]);
  await sam.add('invoices', [
    {
      id: kitsQuoteId,
      user_id: ids.Sam,
      client_id: Kit,
      type: 'quote',
      status: 'sent',
      invoice_number: 1101,
      share_token: randomUUID().replaceAll('-', ''),
      issue_date: days.date(-22),
      last_sent_at: days.moment(-22, 0),
      valid_days: 21,
      valid_until: days.date(-1),
      items: [{ id: 'primary', description: 'Deck wash', price: 400 }],
      total_amount: 400,
      gst_amount: 36.36,
      net_amount: 363.64,
    },
  ]);
  return { Kit, kitsQuoteId };
}
