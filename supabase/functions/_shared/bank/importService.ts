import type { PaymentContext } from '../cards/processor.ts';
import type { Language } from '../language.ts';
import { auBanks } from './importAu.ts';
import { usBanks } from './importUs.ts';
import type { BankLinkStart } from './types.ts';

export interface BankAccount {
  account_ref: string;
  /** The owner's consent, if one consent can cover several accounts. */
  consent_ref: string | null;
  status: 'active' | 'inactive';
  institution_name: string | null;
  display_name: string | null;
  last4: string | null;
  balance_current_cents: number | null;
  livemode: boolean;
}

export interface BankLine {
  line_ref: string;
  description: string;
  /** Below 0 for money out. */
  amount_cents: number;
  currency: string;
  status: 'pending' | 'posted' | 'void';
  /** Null for a pending line whose day is not known yet. */
  posted_on: string | null;
}

export interface BankOwner {
  id: string;
  full_name: string | null;
  business_name: string | null;
  email: string | null;
  tzid: string | null;
  country: string | null;
  language: Language | null;
}

/** What we need of a service that reads bank accounts. Each country has its own. */
export interface BankService {
  /** Registers the business, and returns its id at the service. */
  addHolder(owner: BankOwner): Promise<string>;
  startLink(holder: string): Promise<BankLinkStart>;
  /**
   * Whether the owner has agreed since `startedAt`. Null if this needs no check, as the app only completes a link after
   * the owner has agreed.
   */
  hasAgreedSince: ((holder: string, startedAt: string) => Promise<boolean>) | null;
  accounts(holder: string): Promise<BankAccount[]>;
  lines(holder: string, account: string, since: string, owner: BankOwner): AsyncIterable<BankLine[]>;
  /** Makes the service ask the bank for new data, which takes a while. Returns the outcome if the app shows it. */
  askBank(holder: string, accounts: string[]): Promise<'unconfirmed' | 'busy' | 'failed' | undefined>;
  /** `others` are the consents of the accounts that stay linked. */
  disconnect(
    account: Pick<BankAccount, 'account_ref' | 'consent_ref'>,
    others: (string | null)[],
  ): Promise<void>;
}

export type BankCountry = 'AU' | 'US';

export const bankServiceFor = (country: BankCountry, reach: PaymentContext): BankService =>
  country === 'AU' ? auBanks(reach) : usBanks(reach);
