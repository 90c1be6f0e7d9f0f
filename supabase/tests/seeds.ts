import { randomUUID } from 'node:crypto';
import { businesses } from '../../local/demo/businesses.ts';
import { loadDemo } from '../../local/demo/loadDemo.ts';
import type { RegionSetup } from '../../local/region.ts';
import { insertRows, type NewRow, type TableName } from '../../local/rows.ts';

/** Rows of the demo business that a seed can name. */
export interface DemoIds {
  business: string;
  /** A member who isn't the owner. Use this id for rows that belong to a member. */
  member: string;
  client: string;
  job: string;
  invoice: string;
}

const moment = '2025-01-06T08:00:00Z';

/**
 * One row for each table that the demo leaves empty: an empty table would show nothing to outsiders,
 * whatever its policies say. They are added from top to bottom, so a row can name one above it by a fixed id.
 */
const seedsFor = ({ business, member, client, job, invoice }: DemoIds): { [T in TableName]?: NewRow<T> } => {
  const balanceId = randomUUID();
  const bankId = randomUUID();
  const changeId = randomUUID();
  const contractId = randomUUID();
  const hoursRequestId = randomUUID();
  const vehicleId = randomUUID();
  const threadId = randomUUID();
  // For columns whose values must be unique
  const ref = `ref_${business}`;
  return {
    accountant_links: { user_id: business, accountant_email: 'ada@books.example' },
    account_setups: { user_id: business, via: 'hosted' },
    app_events: { body: { user_id: business } },
    app_updates: { title: 'Soon', body: 'Not published yet' },
    apple_sign_ins: { user_id: business, token: 'sealed' },
    bank_feed_connections: { id: bankId, user_id: business, account_ref: ref },
    bank_feed_transactions: {
      user_id: business,
      connection_id: bankId,
      line_ref: ref,
      description: 'TRANSFER',
      amount_cents: 6000,
      status: 'posted',
    },
    bank_holders: { user_id: business, holder_ref: ref, country: 'AU' },
    bank_link_sessions: { id: ref, user_id: business, member_id: member },
    bank_payers: { user_id: business, client_id: client, payer_key: 'J SMITH' },
    bas_lodgements: {
      user_id: business,
      start_on: '2025-01-01',
      end_on: '2025-03-31',
      basis: 'cash',
      lodged_by_kind: 'owner',
      labels: {},
    },
    card_payments: {
      user_id: business,
      invoice_id: invoice,
      intent_id: ref,
      via: 'charge',
      amount_cents: 6000,
    },
    client_properties: { user_id: business, client_id: client, address_text: '2 Back Lane' },
    contracts: { id: contractId, user_id: business, client_id: client, source: 'template', title: 'Mowing' },
    contract_events: { contract_id: contractId, kind: 'frozen' },
    debug_reports: { body: { user_id: business } },
    email_queue: {
      merchant_id: business,
      client_id: client,
      kind: 'booking',
      subject: 'Booked',
      body: 'Monday',
    },
    frequency_changes: {
      id: changeId,
      business_id: business,
      request_id: randomUUID(),
      started_by: member,
      target_frequency: 'Weekly',
      date_rule: 'fit',
    },
    frequency_change_items: {
      change_id: changeId,
      root_job_id: job,
      head_job_id: job,
      planned_date: '2025-01-06',
      fingerprint: 'seed',
    },
    deleted_businesses: {
      id: randomUUID(),
      banks: [],
      mailboxes: [],
      card_customers: [],
      apple_sign_ins: [],
    },
    deletion_answers: { role: 'operator', reason: 'trying' },
    former_jobs: {
      user_id: business,
      job_id: job,
      updated_at: moment,
      status: 'pending',
    },
    hours_requests: {
      id: hoursRequestId,
      business_id: business,
      worker_id: member,
      target_kind: 'shift',
      reason: 'Forgot to clock in',
      scheduled_date: '2025-01-06',
      base: {},
      start_at: moment,
      end_at: moment,
    },
    hours_work_breaks: {
      business_id: business,
      request_id: hoursRequestId,
      target_kind: 'job_timer',
      target_id: job,
      job_id: job,
      worker_id: member,
      start_at: moment,
      end_at: moment,
      break_minutes: 0,
    },
    import_sessions: { user_id: business, member_id: member, revision: '1' },
    invoice_refunds: { user_id: business, invoice_id: invoice, amount: 10, status: 'succeeded' },
    invoices_to_collect: { user_id: business, invoice_id: invoice, way: 'email' },
    outdated_drafts: { user_id: business, invoice_id: invoice },
    job_photos: {
      business_id: business,
      invoice_id: invoice,
      uploaded_by: member,
      storage_path: `${business}/photo.jpg`,
    },
    job_time_logs: { user_id: business, job_id: job, worker_id: member, arrived_at: moment },
    mailbox_senders: { user_id: business, kind: 'gmail', email: 'owner@test.example', keys: 'sealed' },
    mileage_settings: { user_id: business },
    mileage_trips: {
      user_id: business,
      driver_id: business,
      trip_date: '2025-01-06',
      source: 'manual',
      method: 'manual',
      classification: 'business',
      purpose: 'Fuel',
      from_kind: 'custom',
      from_label: 'Yard',
      to_kind: 'custom',
      to_label: 'Fuel station',
    },
    model_consents: { user_id: member, company: 'Sample Labs', agreed: true },
    notices: { user_id: business, kind: 'briefing', about: '2025-01-06', facts: {} },
    orvane_placement_log: { user_id: business, job_id: job, ideal_date: '2025-01-06' },
    outside_events: { provider: 'cards', event_ref: ref },
    prepaid_balances: {
      id: balanceId,
      user_id: business,
      client_id: client,
      total_visits: 3,
    },
    prepaid_uses: { user_id: business, job_id: job, balance_id: balanceId, visit_num: 1 },
    push_tokens: { user_id: member, token: ref },
    pushes: { user_id: member, push_token: ref, ticket_id: ref },
    rate_hits: { kind: 'login', subject: member },
    request_answers: { user_id: business, request_id: randomUUID(), kind: 'seasonal_booking', request: {} },
    road_legs: {
      business_id: business,
      from_point: ref,
      to_point: '0,1',
      provider: 'roads',
      metres: 1,
      fetched_at: moment,
    },
    function_runs: { name: ref },
    queues: { name: ref, is_held_up: false },
    series_nights: { business_id: business },
    setbacks: { kind: 'text', subject: member },
    settled_job_times: { job_id: job, user_id: business, started_at: moment, completed_at: moment },
    setup_links: { user_id: business, client_id: client, url: 'https://pay.example' },
    sms_credits: { user_id: business, month: '2025-01' },
    sms_interest: { user_id: business },
    sms_messages: {
      user_id: business,
      client_id: client,
      direction: 'in',
      kind: 'reply',
      body: 'Thanks',
      status: 'received',
    },
    sign_up_regions: { email_hash: ref, region: 'AU' },
    told_addresses: { user_id: business, email: 'ada@clients.example' },
    unsubscribe_links: { user_id: business, email: 'ada@clients.example' },
    site_keys: { email: 'ada@clients.example', kind: 'link', page: 'portal', expires_at: moment },
    sms_packs: { user_id: business, credits: 250, amount_cents: 2000, currency: 'aud', checkout_id: ref },
    statement_answers: {
      user_id: business,
      client_id: client,
      alias: 'J SMITH',
      received_cents: 5500,
      invoice_cents: 6000,
      choice: 'full',
    },
    statement_credits: {
      user_id: business,
      fingerprint: 'credit',
      mode: 'exact',
      amount_cents: 6000,
      credited_on: '2025-01-06',
    },
    statement_proposals: {
      user_id: business,
      member_id: member,
      credit: {},
      candidates: [],
      expires_at: moment,
    },
    statement_refusals: { user_id: business, fingerprint: 'credit', candidate_key: client },
    sms_stops: { phone: ref, sender: '+61400000002' },
    support_tickets: { user_id: business, type: 'bug', message: 'The map is empty' },
    support_threads: { id: threadId, business_id: business, user_id: member },
    support_messages: { thread_id: threadId, sender: 'user', body: 'Hello' },
    tax_set_aside_settings: { business_id: business },
    time_entry_auto_suppress: { business_id: business, user_id: member, scheduled_date: '2025-01-06' },
    time_entries: { business_id: business, user_id: member, scheduled_date: '2025-01-06' },
    vehicles: { id: vehicleId, user_id: business, name: 'Ute' },
    vehicle_odometer_readings: {
      user_id: business,
      vehicle_id: vehicleId,
      reading_date: '2025-01-06',
      reading: 40210,
      kind: 'year_start',
    },
  };
};

/** Loads the demo business of `region`, so that each table holds a row of it. */
export async function seedDemo(setup: RegionSetup): Promise<DemoIds> {
  await loadDemo(setup);
  const { rows } = await setup.db.query<DemoIds>(
    `select business_id as business, user_id as member,
      (select id from clients where user_id = business_id order by id limit 1) as client,
      (select id from jobs where user_id = business_id order by id limit 1) as job,
      (select id from invoices where user_id = business_id order by id limit 1) as invoice
    from business_members where user_id = (select id from profiles where email = $1)`,
    [businesses[setup.region].people[1]!.email],
  );
  const ids = rows[0]!;
  for (const [table, row] of Object.entries(seedsFor(ids)))
    await insertRows(setup.db, table as TableName, [row]);
  return ids;
}
