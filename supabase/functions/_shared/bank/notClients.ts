import { distinctiveNameTokens, lineWords } from './clientNames.ts';
import type { OwnerIdentity } from './types.ts';

// Recognises incoming payments that aren't from clients, such as payouts of card processors, interest, refunds and the
// owner's own transfers.

/** Matches whole words in any case. " " stands for white space, and " ?" for white space or nothing. */
function phrases(...found: string[]): RegExp {
  const source = found.join('|').replaceAll(' ?', '\\s*').replaceAll(' ', '\\s+');
  return new RegExp(`\\b(?:${source})\\b`, 'is');
}

const either =
  (...patterns: RegExp[]) =>
  (description: string) =>
    patterns.some((pattern) => pattern.test(description));

const PAYOUTS = [
  phrases(
    'STRIPE|SQUARE (?:INC|CASH)|SHOPIFY|PAYPAL|CASH ?APP|JOBBER|HOUSECALL',
    'VENMO\\b.*\\b(?:CASHOUT|CASH OUT|BUSINESS|PAYOUT)|INTUIT\\b.*\\bDEPOSIT',
    'SETTLE?MENT|SETTLMT|STLMT|BANKCARD|PAYOUTS?',
    'MERCH(?:ANT)? (?:SERVICES|SVCS?|DEP|DEPOSIT|SETTLE?MENT)',
  ),
  /\bSQ\s*\*/i,
];

const AU_PAYOUTS = phrases(
  'TYRO|ZELLER|AFTERPAY|ZIP ?(?:CO|PAY|MONEY)|SQUARE (?:AUSTRALIA|AU|PTY)|GOCARDLESS|EZIDEBIT|AIRWALLEX',
  'ETSY|EBAY|AMAZON|UBER|DOORDASH|MENULOG|AIRTASKER',
);

const NOT_CLIENTS =
  'INTEREST|REFUND|REFUNDED|REVERSAL|REVERSED|RETURN|RETURNED|CASH ?BACK|DIVIDEND|PAYROLL|ATM|LOAN|ADJUSTMENT|CHARGEBACK|REBATE|REWARDS?|INTERNAL|PAYOUTS?';

const isPayout = {
  US: either(...PAYOUTS),
  AU: either(...PAYOUTS, AU_PAYOUTS),
};

const isNoClient = {
  US: either(
    phrases(NOT_CLIENTS, 'IRS|TREAS|TAX ?REF|XFER|MERCURY|TRANSFER FROM|ONLINE TRANSFER|BOOK TRANSFER'),
  ),
  AU: either(
    phrases(
      NOT_CLIENTS,
      'SALARY|WAGES|ATO|TAX ?REF|TAX ?REFUND|TAX OFFICE|CENTRELINK|MEDICARE|HNRY',
      'OWN ACCT|OWN ACCOUNT|FUNDS TFER|TOP ?-? ?UPS?|SWEEP|FROM MY|FROM OUR',
      // One of the owner's accounts, as in "FROM XX1234".
      'FROM (?:X{2,}|\\*{2,})\\s?\\d{3,4}',
    ),
  ),
};

type Region = 'AU' | 'US';
type Description = string | null | undefined;
type Owner = OwnerIdentity | null | undefined;

/** Whether a card processor or a platform pays out money that it has received from clients. */
export const payoutLine = (description: Description, region: Region): boolean =>
  isPayout[region](description ?? '');

/** Interest, refunds, wages and the like. */
export const isNeverFromClient = (description: Description, region: Region): boolean =>
  isNoClient[region](description ?? '');

/** Whether an Australian line isn't from a client. */
export const notClientLine = (description: Description, owner: Owner): boolean =>
  isNeverFromClient(description, 'AU') || payoutLine(description, 'AU') || ownMoneyLine(description, owner);

export function ownMoneyLine(description: Description, owner: Owner): boolean {
  if (!owner) return false;
  const digits = (description ?? '').split(/\D+/);
  if (owner.last4s?.some((last4) => /^\d{4}$/.test(last4) && digits.includes(last4))) return true;
  const words = new Set(lineWords(description));
  const business = distinctiveNameTokens(owner.businessName);
  if (business.length && business.every((word) => words.has(word))) return true;
  const [first, ...others] = distinctiveNameTokens(owner.fullName);
  const last = others.at(-1);
  if (!first || !last) return first !== undefined && words.has(first);
  return words.has(last) && (words.has(first) || words.has(first.charAt(0)));
}
