import { type Account, CardsError } from './ledger.ts';

interface BankDebit {
  /** The capability that an account needs for this debit. It exists only in `country`. */
  capability: string;
  country: string;
  currency: string;
  /** The longest time until the bank accepts or refuses. */
  settlesWithin: string;
  /** Each charge to a saved account has to name its mandate. */
  isMandateNamed?: boolean;
}

const BANK_DEBITS: Record<string, BankDebit> = {
  payto: {
    capability: 'payto_payments',
    country: 'AU',
    currency: 'aud',
    settlesWithin: 'a minute',
    isMandateNamed: true,
  },
  au_becs_debit: {
    capability: 'au_becs_debit_payments',
    country: 'AU',
    currency: 'aud',
    settlesWithin: '3 business days',
  },
  us_bank_account: {
    capability: 'us_bank_account_ach_payments',
    country: 'US',
    currency: 'usd',
    settlesWithin: '4 business days',
  },
  bacs_debit: {
    capability: 'bacs_debit_payments',
    country: 'GB',
    currency: 'gbp',
    settlesWithin: '7 business days',
  },
  acss_debit: {
    capability: 'acss_debit_payments',
    country: 'CA',
    currency: 'cad',
    settlesWithin: '5 business days',
    isMandateNamed: true,
  },
};

export const DEBIT_CAPABILITIES = Object.values(BANK_DEBITS).map(({ capability }) => capability);

export const debitOf = (method: string | undefined): BankDebit | undefined => BANK_DEBITS[method ?? ''];

/** The methods that clients are offered. Those that don't fit are left out. Throws if none is left. */
export function offeredMethods(asked: string[], currency: string, account?: Account): string[] {
  const offered = asked.filter((method) => {
    const { capability = 'card_payments', currency: own = currency } = debitOf(method) ?? {};
    return own === currency && (!account || account.capabilities[capability] === 'active');
  });
  if (!offered.length) throw new CardsError(400, 'No valid payment method types for this payment.');
  return offered;
}

export function refuseForeignDebits({ country }: Pick<Account, 'country'>, capabilities: string[]): void {
  const debits = Object.values(BANK_DEBITS).filter((debit) => capabilities.includes(debit.capability));
  const abroad = debits.find((debit) => debit.country !== country);
  if (abroad) throw new CardsError(400, `Accounts in ${country} can't have ${abroad.capability}.`);
}
