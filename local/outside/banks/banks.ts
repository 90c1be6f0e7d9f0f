import { createHmac } from 'node:crypto';
import type { Pool } from 'pg';
import { addressOf } from '../../addresses.ts';
import { outsideKey, type RegionKeys } from '../../keys.ts';
import type { Region } from '../../region.ts';
import type { Events } from '../cards/events.ts';
import { type BankAccount, type BankLine, type BankSession, newId, openLedger } from '../cards/ledger.ts';
import { sampleBankLines } from './sampleBankLines.ts';
import { bankDay, type NewLine } from './newLines.ts';

/** How the owner leaves the bank's page. After "later", the account stays hidden until the bank confirms the access. */
export type Choice = 'live' | 'test' | 'later' | 'cancel';

export const TEST_INSTITUTION = 'test-bank';

export const banksWebhookSecret = (region: Region, keys: RegionKeys): string =>
  Buffer.from(outsideKey('bank-events', region, keys)).toString('base64');

export type Banks = ReturnType<typeof createBanks>;

interface BanksSetup {
  region: Region;
  keys: RegionKeys;
  db: Pool;
  file: string;
  cardEvents: Events;
}

/** Simulates the banks of a region. Tests and the services that read bank accounts call this. */
export function createBanks({ region, keys, db, file, cardEvents }: BanksSetup) {
  const ledger = openLedger(file);
  let history: NewLine[] | null = null;
  const currency = region === 'US' ? 'usd' : 'AUD';

  const accounts = () => ledger.list('bank_account').filter(({ is_ended }) => !is_ended);

  function post(lines: NewLine[], account = accounts().at(-1)!.id): BankLine[] {
    return ledger.putAll(
      lines.map((line) => ({
        object: 'bank_line' as const,
        id: newId(region === 'US' ? 'fctxn' : 'bank_tx'),
        account,
        day: bankDay(region),
        status: 'posted' as const,
        currency,
        ...line,
      })),
    );
  }

  return {
    ledger,
    /** The linked accounts, oldest first. */
    accounts,
    post,
    /** Sets the lines of the next linked account. Without this call, some lines of a new account fit open invoices. */
    nextHistory: (lines: NewLine[]): void => void (history = lines),

    startSession(holder: string, fields: Partial<BankSession> = {}): BankSession {
      const id = newId(region === 'US' ? 'fcsess' : 'session');
      const client_secret = newId(`${id}_secret`);
      return ledger.put({ object: 'bank_session', id, client_secret, holder, accounts: [], ...fields });
    },

    /** Plays the owner's choice on the bank's page. `idOrUrl` is the session's id or the page's URL. */
    async choose(idOrUrl: string, choice: Choice = 'live'): Promise<void> {
      const session = ledger.get('bank_session', idOrUrl.split('?')[0]!.split('/').at(-1)!);
      if (choice === 'cancel' || session.accounts.length) return;
      const bank = choice === 'test' ? 'test' : 'live';
      // An account keeps its id when its owner allows the access again.
      const ended = ledger
        .list('bank_account')
        .find((one) => one.is_ended && one.holder === session.holder && one.bank === bank);
      const account = ledger.put<BankAccount>({
        object: 'bank_account',
        id: ended?.id ?? newId(region === 'US' ? 'fca' : 'acc'),
        consent: newId('arrangement'),
        holder: session.holder,
        bank,
        last4: ended?.last4 ?? String(1000 + ledger.list('bank_account').length),
        balance: 184_250,
        agreed_at: new Date().toISOString(),
        is_unconfirmed: choice === 'later',
      });
      ledger.put<BankSession>({ ...session, accounts: [account.id] });
      post(history ?? (ended ? [] : await sampleBankLines({ db, region }, session.holder)), account.id);
      history = null;
    },

    /** The bank confirms what the owner agreed to. */
    confirm(): void {
      for (const account of accounts()) ledger.put<BankAccount>({ ...account, is_unconfirmed: false });
    },

    change: (id: string, fields: Partial<BankLine>): BankLine =>
      ledger.put<BankLine>({ ...ledger.get('bank_line', id), ...fields }),

    /** Ends our access to the account. */
    end: (id: string): BankAccount =>
      ledger.put<BankAccount>({ ...ledger.get('bank_account', id), is_ended: true }),

    /** Tells the backend of new lines, as banks do a few times a day. In Australia, returns the webhook's status. */
    async report(account = accounts().at(-1)!, messageId = newId('msg'), secret?: string): Promise<number> {
      if (region === 'US') {
        await cardEvents.send('financial_connections.account.refreshed_transactions', {
          object: 'financial_connections.account',
          id: account.id,
        });
        return 200;
      }
      const body = JSON.stringify({
        message_id: messageId,
        data: { event: 'banking.transactions.sync.completed', end_user_id: account.holder },
      });
      const key = Buffer.from(secret ?? banksWebhookSecret(region, keys), 'base64');
      const signature = createHmac('sha256', key).update(body).digest('base64');
      const response = await fetch(`${addressOf(region)}/functions/v1/bank-data-webhook`, {
        method: 'POST',
        headers: { 'x-fiskil-signature': signature },
        body,
      });
      return response.status;
    },
  };
}
