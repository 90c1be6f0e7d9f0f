import { Temporal } from 'temporal-polyfill';
import { expect } from 'vitest';
import type { Region } from '../../local/region.ts';
import { runCronJobs, sendRequests, storeSecrets } from '../../local/scheduler.ts';
import { answerInPopup } from './bankFeed.ts';
import { morningZone } from './business.ts';
import { addClient, fromMenu, openClient } from './clientList.ts';
import type { Demo } from './demo.ts';
import { button, enter, leaveAndReturn, sees, sheet } from './fingers.ts';
import { lookForSpanish, frequencyLabel, t, tPlural } from './language.ts';
import type { Phone } from './phone.ts';
import { confirm, untilClosed, pickClient, pickCrewOn, tap, typeService } from './wizard.ts';

// A business that begins with nothing. All of it comes through the screens.

interface Beginning {
  region: Region;
  email: string;
  businessName: string;
  /** Its owner picks Spanish at the first opportunity. */
  inSpanish?: boolean;
}

/** The owner signs up, and comes to an empty home screen. */
export async function signUp(demo: Demo, { region: code, email, businessName, inSpanish }: Beginning) {
  const region = demo.backend.regions[code];
  const tzid = morningZone();
  const phone = await demo.newPhone(code, { tzid });
  await button(phone, 'CREATE ACCOUNT').tap();
  await phone.getByLabel('Email address').fill(email);
  await phone.getByLabel('Password', { exact: true }).fill('mow-mow');
  await button(phone, 'JOIN NOW').tap();
  await sees(phone, 'Please click the link sent to your email');
  await phone.goto(linkIn(region.outbox.list()[0]!.body));
  await button(phone, 'Continue').tap();
  if (inSpanish) {
    await phone.getByRole('radio', { name: 'Español' }).tap();
    lookForSpanish();
  }
  await phone.getByLabel(t('firstRun.businessName')).fill(businessName);
  await button(phone, t('firstRun.letMeIn')).tap();
  await button(phone, t('quickAdd.newJob')).waitFor();

  const { rows } = await region.db.query<{ id: string }>('select id from profiles where email = $1', [email]);
  const mailTo = (client: string) =>
    region.outbox.list().find(({ to }) => to.includes(`${client}@clients.example`))?.body ?? '';
  return {
    name: businessName,
    email,
    id: rows[0]!.id,
    phone,
    region,
    /** Somebody else's phone, in the same time zone. */
    newPhone: () => demo.newPhone(code, { tzid }),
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
      await storeSecrets(region);
      await runCronJobs(region, new Date());
      await sendRequests(region);
    },
    /** The tables that still name the owner, by id or address. */
    async traces(): Promise<string[]> {
      const { rows: tables } = await region.db.query<{ name: string }>(
        `select format('%I.%I', table_schema, table_name) as name from information_schema.tables
         where table_type = 'BASE TABLE' and table_schema not in ('pg_catalog', 'information_schema')`,
      );
      const found = [];
      for (const { name } of tables) {
        const naming = `select from ${name} one where position($1 in one::text) > 0 or position($2 in one::text) > 0`;
        if ((await region.db.query(naming, [rows[0]!.id, email])).rowCount) found.push(name);
      }
      return found;
    },
  };
}

export type NewBusiness = Awaited<ReturnType<typeof signUp>>;

const linkIn = (text: string) => /http\S+/.exec(text)![0];

/** Enters in the settings where the run begins, and who the owner is. */
export async function describeBusiness(
  { phone, name }: NewBusiness,
  address: string,
  owner: string,
): Promise<void> {
  await button(phone, new RegExp(`^${name}`)).tap();
  await button(phone, t('settings.profileSearchAddressFallback')).tap();
  await enter(sheet(phone).getByRole('textbox'), address);
  await button(sheet(phone), new RegExp(address)).tap();
  await enter(phone.getByLabel(t('settings.profileFullName')), owner);
  await button(phone, t('common.back')).tap();
}

/** In the settings: the owner sets up the account for card payments, at the processor. */
export async function takeCards(phone: Phone): Promise<void> {
  const step = button(phone, t('firstRun.cardOptionalTitle'));
  await button(phone, new RegExp(t('phase9.getStarted'))).tap();
  await answerInPopup(phone, step, 'Finish');
  await step.waitFor({ state: 'detached' });
  await button(phone, t('common.back')).tap();
}

/** Each has a mail address such as "ada@clients.example". */
export async function importClients(phone: Phone, clients: Record<string, string>): Promise<void> {
  const lines = Object.entries(clients).map(
    ([name, address], i) =>
      `${name},"${address}",0412 555 40${i},${name.split(' ')[0]!.toLowerCase()}@clients.example`,
  );
  const buffer = Buffer.from(['Name,Address,Phone,Email', ...lines].join('\n'));
  await fromMenu(phone, t('menu.clients'));
  await addClient(phone, t('clients.importMany'));
  await phone.getByRole('tab', { name: t('clients.tabFile') }).tap();
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(phone, t('clients.importChooseFile')).tap(),
  ]);
  await chooser.setFiles({ name: 'clients.csv', mimeType: 'text/csv', buffer });
  await button(phone, tPlural('clients.readSourcesCta', 1)).tap();
  await button(phone, tPlural('clients.importClientsCta', lines.length)).tap();
  await sees(sheet(phone), tPlural('clients.clientsImportedDone', lines.length));
  await button(sheet(phone), t('common.done')).tap();
}

/** A crew member at 30 an hour. */
export async function hireKit(phone: Phone): Promise<void> {
  await fromMenu(phone, t('menu.settings'));
  await button(phone, new RegExp(`^${t('settings.team')}\\.`)).tap();
  await button(phone, t('settings.setUpTeam')).tap();
  await button(phone, t('team.addMember')).tap();
  const entry = (name: string) => sheet(phone).getByLabel(name, { exact: true });
  await enter(entry(t('team.theirName')), 'Kit');
  await entry(t('auth.password')).fill('kit-pass-1');
  await entry(t('team.hourlyRateOptional')).fill('30');
  await button(sheet(phone), t('auth.createAccount')).tap();
  await sees(phone, t('team.readyTitle', { name: 'Kit' }));
  await button(sheet(phone), t('common.close')).tap();
}

/** From the wizard's crew step on, gives the visit to Kit. */
export const giveToKit = (phone: Phone, date: string): Promise<void> => pickCrewOn(phone, date, 'Kit');

/** Books a visit at the time that the wizard suggests. */
export async function bookForKit(
  phone: Phone,
  visit: { client: string; service: string; price: number; frequency?: string },
  date: string,
): Promise<void> {
  await button(phone, t('quickAdd.newJob')).tap();
  await pickClient(phone, visit.client);
  await typeService(phone, visit.service, visit.price, 30);
  await tap(phone, t('common.next'));
  if (visit.frequency) await tap(phone, frequencyLabel(visit.frequency));
  await tap(phone, t('quickAdd.findSlot'));
  await giveToKit(phone, date);
  await confirm(phone);
  await untilClosed(phone);
}

/** A client saves a card, which the owner may then charge. */
export async function saveCard({ phone, linkFor }: NewBusiness, client: Phone, name: string): Promise<void> {
  const login = name.split(' ')[0]!.toLowerCase();
  await openClient(phone, name);
  await button(phone, t('client.sendPaymentLink')).tap();
  await button(sheet(phone), t('phase6.email')).tap();
  await sees(phone, t('client.setupEmailSent', { email: `${login}@clients.example` }));
  await client.goto(linkFor(login));
  await button(client, 'Save').tap();
  await sees(client, 'Your AutoPay details are saved');
  await leaveAndReturn(phone);
  await sees(phone, t('client.autopayActive'));
  await button(phone, t('common.back')).tap();
}

/** Begins on the end-of-day sheet. Charges a client by AutoPay, and invoices the others. */
export async function billDay(
  business: NewBusiness,
  { charged, invoices }: { charged: string; invoices: number },
): Promise<void> {
  const { phone } = business;
  const next = (name: string | RegExp) => button(sheet(phone), name).tap();
  await phone.getByTestId('eod-row-unbilled').tap();
  await next(t('dayClosure.charge', { count: 1, amount: charged }));
  await next(t('jobCard.charge'));
  await sheet(phone)
    .getByText(/^AutoPay/)
    .waitFor({ state: 'detached' });
  await next(tPlural('dayClosure.sendInvoices', invoices));
  await next(t('common.send'));
  await sees(phone, t('dayClosure.chargingAndInvoicing', { charged: 1, invoiced: invoices }));
  await next(t('dayClosure.headHome'));
  await next(t('common.cancel')); // the question which app shall lead there
  await phone.getByRole('dialog').waitFor({ state: 'detached' });
  await business.aMinutePasses();
}

/** A client pays by card, through the link in the mailed invoice. */
export async function payByLink(
  { linkFor, mailTo }: NewBusiness,
  client: Phone,
  who: string,
  amount: string,
): Promise<void> {
  await expect.poll(() => mailTo(who)).toContain('http');
  await client.goto(linkFor(who));
  await button(client, 'Pay Now').tap();
  await button(client, `Pay ${amount}`).tap();
  await sees(client, /^Paid on/);
}

/** Refunds at the card processor, as the app can't. */
export async function refund({ region, invoiceOf }: NewBusiness, client: string): Promise<void> {
  await region.cards.refund((await invoiceOf(client)).payment);
}

/** The owner deletes the account, and nothing is left. */
export async function deleteBusiness(business: NewBusiness, clients: number): Promise<void> {
  const { phone } = business;
  const next = (name: string) => button(sheet(phone), name).tap();
  expect(await business.traces()).toContain('public.clients');
  await fromMenu(phone, t('menu.settings'));
  await button(phone, t('settings.deleteAccount')).tap();
  await sheet(phone)
    .getByRole('radio', { name: t('deleteReason.price') })
    .tap();
  await enter(sheet(phone).getByRole('textbox'), 'I have sold the van.');
  await next(t('common.continue'));
  await sees(sheet(phone), tPlural('settings.deleteAccountClients', clients));
  await next(t('settings.iUnderstandContinue'));
  await next(t('settings.skipDeleteAnyway'));
  await enter(sheet(phone).getByPlaceholder('DELETE'), 'DELETE');
  await next(t('settings.deleteMyAccount'));
  await button(phone, t('auth.logIn')).waitFor();
  await business.aMinutePasses(); // removes the files
  await expect.poll(() => business.traces()).toEqual([]);
}
