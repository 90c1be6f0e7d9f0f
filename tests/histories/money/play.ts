import { findInvoicePage, openPayPage } from '@/invoicing/clientPage/invoicePageData';
import type { DeliveryMode } from '@/invoicing/types';
import type { InvoiceItem } from '../../../supabase/functions/_shared/invoices/invoiceItems.ts';
import type { InvoiceHistoryRow } from '@/payments/workspace/history/types';
import { CardsError } from '../../../local/outside/cards/ledger.ts';
import type { Row } from '../../../local/rows.ts';
import { startSession } from '../../../local/auth/sessions.ts';
import { people } from '../../support/people.ts';
import { check } from './check';
import { type Deed, type Happening, OUTCOMES, type Step } from './steps';
import type { App } from './phone';
import type { Town } from './town';

type List = ReturnType<App['createHistoryStore']>;

const DELIVERIES: Partial<Record<Deed['does'], DeliveryMode>> = {
  save: 'update_only',
  send: 'email',
  'bill and charge': 'charge',
};
const RIGHTS = { mayCharge: true, mayTakeInPerson: true };
const at = <T>(list: readonly T[], place: number): T | undefined => list[place % list.length];

/** Plays a history, lets everything that is on its way arrive, and looks at what came of the money. */
export async function play(steps: Happening[], town: Town): Promise<void> {
  const { cards, banks } = town.region;
  const visits = await town.begin();
  const lists: List[] = [];
  const payPages: string[] = [];
  const told = cards.events.list().length;
  let isBankLinked = false;

  for (const phone of town.phones) {
    await phone.use(async (app) => {
      const list = app.createHistoryStore();
      lists.push(list);
      await list.actions.fetchHistory();
    });
  }

  async function onPhone({ phone: place, does, row: rowPlace, raised, fates, processor }: Deed) {
    const [phone, list] = [town.phones[place]!, lists[place]!];
    phone.fates = [...(fates ?? [])];
    const outage =
      processor &&
      town.backend.faults.next({ at: 'outside', path: /cards/ }, processor.fault, {
        nth: processor.later + 1,
      });
    await phone.use(async (app) => {
      const { allJobs } = list.get();
      const row = at(allJobs, rowPlace);
      if (does === 'reload') return list.actions.fetchHistory();
      if (does === 'close day' || does === 'close day by card') {
        const open = allJobs.filter((one) => one.payment_status === 'unpaid' && !app.invoiceIdOf(one));
        if (open.length)
          await app.runBatch(
            open.map(({ id }) => id),
            does === 'close day by card',
          );
        return list.actions.fetchHistory();
      }
      if (row) await onRow(app, list, row, does, raised);
    });
    phone.fates = [];
    outage?.release();
  }

  async function onRow(app: App, list: List, row: InvoiceHistoryRow, does: Deed['does'], raised?: true) {
    const { actions } = list;
    const may = app.allowedActions(row, RIGHTS);
    const delivery = DELIVERIES[does];
    if (delivery) {
      // A paid row only opens a sheet of its own, without these.
      if (row.payment_status === 'paid' || !(may.onSend || may.onResend)) return;
      await bill(app, row, delivery, raised);
      return actions.fetchHistory();
    }
    if (does === 'charge' && may.onCharge) await app.chargeNow(row, actions.fetchHistory);
    if (does === 'take card' && may.onTakePayment) await app.takePaymentInPerson(row, actions.fetchHistory);
    if (does === 'mark paid' && may.onMarkPaid) await app.updateJobStatus(actions, row, 'paid');
    if (does === 'void' && may.onVoidInvoice) await app.voidInvoice(actions, row);
    if (does === 'undo' && may.onUndo) {
      const target = app.statusChoices(row).find((choice) => choice === 'unpaid' || choice === 'invoiced');
      if (target === 'unpaid' || target === 'invoiced') await app.updateJobStatus(actions, row, target);
    }
  }

  /** As the invoice wizard does it. */
  async function bill(app: App, row: InvoiceHistoryRow, delivery: DeliveryMode, raised?: true) {
    const record = app.wizardJobOf(row);
    const mode = delivery === 'charge' ? 'charge' : row.payment_status === 'unpaid' ? 'send' : 'resend';
    // Without it the wizard shows that it could not load.
    const loaded = await app.loadWizard(record, mode).catch(() => null);
    if (!loaded || 'appendAlreadyDone' in loaded) return;
    const { job, saved } = loaded;
    const items = saved
      ? app.toEngineItems(saved.items as unknown as InvoiceItem[])
      : [{ description: job.service_type ?? '', price: Number(job.price) }];
    if (raised) items[0] = { ...items[0]!, price: items[0]!.price + 10 };
    const terms = { items, isQuote: false, isTaxInclusive: true, gstFree: false };
    const financials = app.computeWizardFinancials({ ...terms, profile: null, passFees: false });
    const profile = { tzid: 'Australia/Brisbane', country: 'AU', business_name: 'Olive Mows' };
    await app.runWizard(
      { delivery, request: { job, profile, financials, ...terms }, canUseStripe: true, appendTarget: null },
      { mark() {}, show() {} },
    );
  }

  async function onClientPage({ client: does, which }: Extract<Step, { client: string }>) {
    if (does === 'opens page' || !payPages.length) {
      const invoices = await town.rows<Row<'invoices'>>(
        `select * from invoices where status <> 'draft' order by created_at, id`,
      );
      const token = at(invoices, which)?.share_token;
      const page = token && (await findInvoicePage(token));
      const answer = page && page.document.action === 'pay' && (await openPayPage(page));
      if (answer && answer.success) payPages.push(answer.url);
    }
    const url = at(payPages, which);
    if (url && does !== 'opens page')
      await cards.finishPage(url, undefined, OUTCOMES[does]).catch(unlessRefused);
  }

  const news = () => cards.events.list().slice(told);

  async function atProcessor({ processor: does, which }: Extract<Step, { processor: string }>) {
    if (does === 'tells') {
      const event = at(news(), which);
      if (event) await cards.events.deliver(event);
    } else if (does === 'refunds') {
      const paid = at(
        payments().filter(({ status }) => status === 'succeeded'),
        which,
      );
      if (paid) await cards.refund(paid.id).catch(unlessRefused);
    } else {
      const settling = at(
        payments().filter(({ status }) => status === 'processing'),
        which,
      );
      if (settling) await cards.settle(settling.id, does === 'settles' ? 'succeeds' : 'fails');
    }
  }

  const ownInvoices = new Set<string>();
  const payments = () =>
    cards.payments().filter(({ metadata }) => ownInvoices.has(metadata?.invoice_id ?? ''));

  async function atBank({ bank: does, which }: Extract<Step, { bank: string }>) {
    if (!isBankLinked) {
      await linkBank(town);
      isBankLinked = true;
    }
    if (does === 'gets a deposit') {
      const invoices = await town.rows<Row<'invoices'> & { name: string }>(
        `select i.*, upper(c.name) as name from invoices i join clients c on c.id = client_id
         where status <> 'draft' order by i.created_at, i.id`,
      );
      const invoice = at(invoices, which);
      if (!invoice) return;
      banks.post([
        {
          description: `OSKO ${invoice.name} INV ${invoice.invoice_number}`,
          cents: Math.round(Number(invoice.total_amount) * 100),
        },
      ]);
    } else if (does === 'tells') {
      await banks.report(undefined, `msg_${which}`);
    } else {
      await town.phones[0]!.use(async (app) => {
        const answer = await app.loadLiveFeed();
        if (!answer.ok) return;
        const { transactions, openInvoiceIds = [] } = answer.feed;
        const line = at(transactions, which);
        if (!line) return;
        const invoiceId = line.invoiceIds[0] ?? openInvoiceIds[0];
        if (does === 'is undone') await app.feedAction('undo', line.id);
        else if (invoiceId) await app.feedAction('confirm', line.id, { invoiceId });
      });
    }
  }

  async function happen(step: Step): Promise<void> {
    if ('phone' in step) await onPhone(step);
    else if ('client' in step) await onClientPage(step);
    else if ('processor' in step) await atProcessor(step);
    else if ('bank' in step) await atBank(step);
    else await work(town);
    for (const { id } of await town.rows<{ id: string }>('select id from invoices')) ownInvoices.add(id);
  }

  for (const { meanwhile, ...step } of steps) {
    if (meanwhile) {
      const { later, step: other } = meanwhile;
      // A phone does one thing at a time.
      const free =
        'phone' in step && 'phone' in other ? { ...other, phone: (1 - step.phone) as 0 | 1 } : other;
      town.later(later, () => happen(free));
    }
    await happen(step as Step);
    town.calm();
  }

  // Everything arrives at last, the newest first, and some of it again.
  for (let round = 0; round < 3; round += 1) {
    for (const phone of town.phones) await phone.use((app) => app.syncOfflineActions());
    for (const { id, status } of payments()) if (status === 'processing') await cards.settle(id);
    for (const event of news().toReversed()) await cards.events.deliver(event);
    if (isBankLinked) await banks.report();
    await work(town);
  }
  await check(town, visits, payments());
}

function unlessRefused(error: unknown): void {
  if (!(error instanceof CardsError)) throw error;
}

/** Hours go by, and the backend does what is due. */
async function work(town: Town): Promise<void> {
  await town.region.db.query(`
    update card_payments set created_at = created_at - interval '2 hours', updated_at = updated_at - interval '2 hours';
    update invoices set checkout_expires_at = checkout_expires_at - interval '2 hours'
      where checkout_expires_at is not null;
    update invoices_to_collect set tried_at = null`);
  const { url, keys } = town.region;
  for (const name of ['collect-invoices', 'check-card-payments'])
    await fetch(`${url}/functions/v1/${name}`, { method: 'POST', headers: { apikey: keys.serviceRoleKey } });
}

async function linkBank({ region }: Town): Promise<void> {
  const { access_token } = await startSession(region, people.owner.id);
  const ask = async (body: object) => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${access_token}` };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await fetch(`${region.url}/functions/v1/bank-feed-au`, request)).json();
  };
  region.banks.nextHistory([]);
  const { session_id, auth_url } = await ask({ action: 'session' });
  await region.banks.choose(auth_url);
  await ask({ action: 'complete', session_id });
}
