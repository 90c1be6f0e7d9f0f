import { Temporal } from 'temporal-polyfill';
import { runJobs, sendRequests, tellSecrets } from '../../local/scheduler.ts';
import { answerBank } from './bankFeed.ts';
import { morningZone } from './business.ts';
import { addClient, fromMenu } from './clientList.ts';
import type { Demo } from './demo.ts';
import { button, enter, sees, sheet } from './fingers.ts';
import type { Phone } from './phone.ts';
import { saved } from './settings.ts';
import {
  confirm,
  field,
  isClosed,
  pickClient,
  pickCrew,
  pickDay,
  tap,
  typeService,
  wizard,
} from './wizard.ts';

// A business that begins with nothing. All of it comes through the screens.

const EMAIL = 'mia@mias.example';

/** Mia signs up, and comes to an empty home screen. */
export async function signUpMia(demo: Demo) {
  const region = demo.backend.regions.AU;
  const tzid = morningZone();
  const phone = await demo.newPhone('AU', { tzid });
  await button(phone, 'CREATE ACCOUNT').tap();
  await phone.getByLabel('Email address').fill(EMAIL);
  await phone.getByLabel('Password', { exact: true }).fill('mow-mow');
  await button(phone, 'JOIN NOW').tap();
  await sees(phone, 'Please click the link sent to your email');
  await phone.goto(linkIn(region.outbox.list()[0]!.body));
  await phone.getByLabel('Business name').fill('Mia’s Mowing');
  await button(phone, 'Let me in').tap();
  await sees(phone, 'Pending (0)');

  const { rows } = await region.db.query<{ id: string }>('select id from profiles where email = $1', [EMAIL]);
  const mailTo = (client: string) =>
    region.outbox.list().find(({ to }) => to.includes(`${client}@clients.example`))?.body ?? '';
  return {
    email: EMAIL,
    id: rows[0]!.id,
    phone,
    region,
    /** Somebody else's, in the same place. */
    newPhone: () => demo.newPhone('AU', { tzid }),
    today: Temporal.Now.plainDateISO(tzid),
    /** The newest mail to a client, such as "ada". */
    mailTo,
    /** The link in that mail. */
    linkFor: (client: string) => linkIn(mailTo(client)),
    invoiceOf: async (client: string) => {
      const found = await region.db.query<{ number: number; payment: string }>(
        `select invoice_number as number, stripe_payment_intent_id as payment
         from invoices i join clients c on c.id = client_id where i.user_id = $1 and c.name = $2`,
        [rows[0]!.id, client],
      );
      return found.rows[0]!;
    },
    /** The backend does what it does each minute. */
    async aMinutePasses() {
      await tellSecrets(region);
      await runJobs(region, new Date());
      await sendRequests(region);
    },
    /** The tables that still name her, by her id or her address. */
    async traces(): Promise<string[]> {
      // The resolver isn't part of a region's backend, and remembers where an address has signed up.
      const { rows: tables } = await region.db.query<{ name: string }>(
        `select format('%I.%I', table_schema, table_name) as name from information_schema.tables
         where table_type = 'BASE TABLE' and table_schema not in ('pg_catalog', 'information_schema', 'resolver')`,
      );
      const found = [];
      for (const { name } of tables) {
        const naming = `select from ${name} one where position($1 in one::text) > 0 or position($2 in one::text) > 0`;
        if ((await region.db.query(naming, [rows[0]!.id, EMAIL])).rowCount) found.push(name);
      }
      return found;
    },
  };
}

export type MiasBusiness = Awaited<ReturnType<typeof signUpMia>>;

const linkIn = (text: string) => /http\S+/.exec(text)![0];

/** She charges GST, names her bank account on invoices, and takes cards. */
export async function setUpMoney({ phone }: MiasBusiness): Promise<void> {
  await fromMenu(phone, 'Settings');
  await button(phone, /^Mia’s Mowing/).tap();
  await button(phone, /Search Address/).tap();
  await enter(sheet(phone).getByRole('textbox'), '1 Park Rd');
  await button(sheet(phone), /1 Park Rd/).tap();
  await enter(phone.getByLabel('Full Name'), 'Mia Moss');
  await button(phone, 'Back').tap();

  await button(phone, /^Bank details and tax/).tap();
  await enter(phone.getByLabel('BSB'), '062-000');
  await enter(phone.getByLabel('Account #'), '12345678');
  await phone.getByRole('switch', { name: 'Show on invoices' }).tap();
  await saved(phone);
  await button(phone, 'Tax details').tap();
  await phone.getByRole('radio', { name: 'Yes, I charge GST' }).tap();
  await enter(phone.getByRole('textbox', { name: 'ABN' }), '51 824 753 556');
  await button(phone, 'Save and continue').tap();
  await sees(phone, 'GST accounting basis');
  await button(phone, 'Back').tap();

  await button(phone, /Get started/).tap();
  await button(phone, 'Add card payments').tap();
  await answerBank(phone, button(sheet(phone), 'Open in browser instead'), 'Finish');
  await button(phone, 'Add card payments').waitFor({ state: 'detached' });
  await button(phone, 'Back').tap();
}

/** Each has a mail address such as "ada@clients.example". */
export async function importClients({ phone }: MiasBusiness, clients: Record<string, string>): Promise<void> {
  const lines = Object.entries(clients).map(
    ([name, address], i) =>
      `${name},${address},0412 555 40${i},${name.split(' ')[0]!.toLowerCase()}@clients.example`,
  );
  const buffer = Buffer.from(['Name,Address,Phone,Email', ...lines].join('\n'));
  await fromMenu(phone, 'Clients');
  await addClient(phone, 'Import a list');
  await phone.getByRole('tab', { name: 'File' }).tap();
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, 'Choose a CSV, text or PDF file').tap(),
  ]);
  await chooser.setFiles({ name: 'clients.csv', mimeType: 'text/csv', buffer });
  await button(phone, /^Read/).tap();
  await button(phone, `Import ${lines.length} clients`).tap();
  await sees(sheet(phone), `${lines.length} clients imported`);
  await button(sheet(phone), 'Done').tap();
}

export async function hireKit({ phone }: MiasBusiness): Promise<void> {
  await fromMenu(phone, 'Settings');
  await button(phone, /^Team\./).tap();
  await button(phone, 'Set Up Team').tap();
  await button(phone, 'Add Team Member').tap();
  const entry = (name: string) => sheet(phone).getByLabel(name, { exact: true });
  await enter(entry('Their Name'), 'Kit');
  await entry('Password').fill('kit-pass-1');
  await entry('Hourly Rate (optional)').fill('30');
  await button(sheet(phone), 'Create Account').tap();
  await sees(phone, 'Kit is ready');
  await button(sheet(phone), 'Close').tap();
}

/** From the wizard's crew step on: Kit does it. */
export async function giveToKit(phone: Phone, date: string): Promise<void> {
  await pickCrew(phone, 'Kit');
  await pickDay(phone, date);
  await tap(phone, 'Next');
  await sees(wizard(phone), 'Pick a Slot');
}

/** The visit follows those that the day has. */
export async function bookForKit(
  phone: Phone,
  visit: { client: string; service: string; price: number; frequency?: string },
  date: string,
): Promise<void> {
  await button(phone, 'New job').tap();
  await pickClient(phone, visit.client);
  await typeService(phone, visit.service, visit.price, 30);
  await tap(phone, 'Next');
  if (visit.frequency) await tap(phone, visit.frequency);
  await tap(phone, 'Find slot');
  await giveToKit(phone, date);
  await confirm(phone);
  await isClosed(phone);
}

/** An accepted quote, from the list of quotes. */
export async function bookQuoteForKit(phone: Phone, date: string): Promise<void> {
  await fromMenu(phone, 'Quotes');
  await button(phone, 'Schedule').tap();
  await enter(field(phone, 'Duration'), '60');
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await giveToKit(phone, date);
  await confirm(phone);
  await isClosed(phone);
  await button(phone, 'Back').tap();
}
