import type { Row } from '../../../local/rows.ts';
import { startSession } from '../../../local/auth/sessions.ts';
import { people } from '../../support/people.ts';
import type { Step } from './steps';
import type { Town } from './town';

/** The item at a step's `place`. After the end of the list, counting begins anew. */
export const at = <T>(list: readonly T[], place: number): T | undefined => list[place % list.length];

export type BankAccount = ReturnType<typeof openAccount>;

/** The business's bank account. It has statements from the start, and is linked when the app first needs it. */
export function openAccount(town: Town) {
  const { banks, cards, url } = town.region;
  let account = `unlinked ${crypto.randomUUID()}`;
  let isLinked = false;
  const lines = () => banks.ledger.list('bank_line').filter((line) => line.account === account);
  const copies = () => lines().map(({ description, cents, status }) => ({ description, cents, status }));
  const pending = () => lines().filter(({ status }) => status === 'pending');
  const posted = () => lines().filter(({ status }) => status === 'posted');
  /** The lines that the business may have seen. */
  const shown = new Set<string>();
  const show = () => posted().forEach(({ id }) => shown.add(id));
  /** The deposits that were taken back before the business saw them. */
  const returned = new Set<string>();
  const deposits = () => posted().filter(({ id, cents }) => cents > 0 && !returned.has(id));

  async function link(): Promise<void> {
    if (isLinked) return;
    isLinked = true;
    const { access_token } = await startSession(town.region, people.owner.id);
    const ask = async (body: object) => {
      const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${access_token}` };
      const request = { method: 'POST', headers, body: JSON.stringify(body) };
      const name = town.country === 'AU' ? 'bank-feed-au' : 'bank-feed-link';
      return (await fetch(`${url}/functions/v1/${name}`, request)).json();
    };
    const history = copies();
    banks.nextHistory(history);
    const { session_id } = await ask({ action: 'session' });
    // The card processor, through which American banks are linked, may be out of reach.
    isLinked = !!session_id;
    if (!isLinked) return;
    await banks.choose(session_id);
    const meanwhile = copies().slice(history.length);
    account = banks.accounts().at(-1)!.id;
    banks.post(meanwhile, account);
    // In the linked account, these lines have new ids.
    show();
    await ask({ action: 'complete', session_id });
  }

  /** A client pays an invoice by transfer. */
  async function pay(which: number, status: 'pending' | 'posted'): Promise<void> {
    const invoices = await town.rows<Row<'invoices'> & { name: string }>(
      `select i.*, upper(c.name) as name from invoices i join clients c on c.id = client_id
       where status <> 'draft' order by i.created_at, i.id`,
    );
    const invoice = at(invoices, which);
    if (!invoice) return;
    const { name, invoice_number, total_amount } = invoice;
    const description = town.country === 'AU' ? `OSKO ${name} INV ${invoice_number}` : `ZELLE FROM ${name}`;
    banks.post([{ description, cents: Math.round(Number(total_amount) * 100), status }], account);
  }

  async function payAll(which: number): Promise<void> {
    const owing = await town.rows<{ name: string; owed: string }>(
      `select upper(c.name) as name, sum(private.amount_of(i)) as owed from invoices i join clients c on c.id = client_id
       where status = 'sent' group by c.name order by c.name`,
    );
    const client = at(owing, which);
    if (client)
      banks.post(
        [{ description: `TRANSFER FROM ${client.name}`, cents: Math.round(Number(client.owed) * 100) }],
        account,
      );
  }

  async function takeBack(which: number): Promise<void> {
    const deposit = at(deposits(), which);
    if (!deposit) return;
    const { id, description, cents } = deposit;
    banks.post([{ description: `DISHONOUR ${description}`, cents: -cents }], account);
    if (!shown.has(id)) returned.add(id);
  }

  return {
    link,
    deposits,
    /** Makes a deposit if there is none. */
    awaitDeposit: (which: number) => (deposits().length ? undefined : pay(which, 'posted')),
    /** As the bank exports it. */
    statement(): string {
      show();
      const rows = posted().map(
        ({ day, description, cents }) => `${day},${description},${(cents / 100).toFixed(2)}`,
      );
      return ['Date,Description,Amount', ...rows].join('\n');
    },

    async report(messageId?: string): Promise<void> {
      if (!banks.accounts().length) return;
      show();
      await banks.report(undefined, messageId);
      // American banks report through the card processor, whose events must be delivered here.
      if (town.country === 'US') await cards.events.deliver(cards.events.list().at(-1)!);
    },

    async happen({ bank: does, which }: Extract<Step, { bank: string }>): Promise<void> {
      if (does === 'tells') {
        await link();
        return this.report(`msg_${which}`);
      }
      if (does === 'books a deposit') return pay(which, 'posted');
      if (does === 'books one deposit for all that a client owes') return payAll(which);
      if (does === 'takes a deposit back') return takeBack(which);
      if (does === 'announces a deposit' || !pending().length) await pay(which, 'pending');
      const announced = at(pending(), which);
      if (does === 'announces a deposit' || !announced) return;
      const { id, description, cents } = announced;
      const text = `${description} RECEIVED`;
      if (does === 'books what it announced') banks.change(id, { status: 'posted' });
      else if (does === 'books it with another text')
        banks.change(id, { status: 'posted', description: text });
      else banks.change(id, { status: 'void' });
      if (does === 'books it as another line') banks.post([{ description: text, cents }], account);
    },
  };
}
