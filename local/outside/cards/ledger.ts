import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

// The processor's records, in the format of its API, and those of the banks.

type Metadata = Record<string, string>;

export interface PaymentIntent {
  object: 'payment_intent';
  id: string;
  client_secret?: string;
  status:
    | 'requires_confirmation'
    | 'requires_payment_method'
    /** The client has to do something first, such as confirm two small deposits. */
    | 'requires_action'
    | 'processing'
    | 'succeeded'
    | 'canceled';
  amount: number;
  currency: string;
  application_fee_amount?: number;
  transfer_data?: { destination: string };
  description?: string;
  metadata?: Metadata;
  customer?: string;
  payment_method?: string;
  payment_method_types: string[];
  last_payment_error?: { code: string };
}

export interface Session {
  object: 'checkout.session';
  id: string;
  mode: 'payment' | 'setup';
  status: 'open' | 'complete' | 'expired';
  url: string;
  amount_total: number | null;
  currency: string;
  payment_method_types: string[];
  /** Only in this stand-in: the kinds of bank accounts that clients can type in. Verifying them takes days. */
  typed_methods: string[];
  payment_intent: string | null;
  customer?: string;
  expires_at: number;
  success_url: string;
  cancel_url?: string;
  custom_text?: { submit: { message: string } };
  /** For the intent that is made when the client finishes the page. */
  intent_data: Pick<PaymentIntent, 'application_fee_amount' | 'transfer_data' | 'description' | 'metadata'>;
}

interface Customer {
  object: 'customer';
  id: string;
  name?: string;
  email?: string;
  phone?: string;
  deleted?: true;
}

interface PaymentMethod {
  object: 'payment_method';
  id: string;
  type: string;
  /** The customer who has saved this payment method. Null if nobody has. */
  customer: string | null;
}

export interface Mandate {
  object: 'mandate';
  id: string;
  type: 'multi_use';
  status: 'active' | 'inactive';
  payment_method: string;
}

interface SetupIntent {
  object: 'setup_intent';
  id: string;
  status: 'succeeded';
  customer: string;
  payment_method: string;
  mandate: string | null;
  metadata?: Metadata;
}

export interface Account {
  object: 'account';
  id: string;
  country: string;
  default_currency: string;
  details_submitted: boolean;
  charges_enabled: boolean;
  payouts_enabled: boolean;
  requirements: { currently_due: string[] };
  /** "account" if the owner has linked an account that existed already. */
  controller: { type: 'application' | 'account' };
  /** Only the requested capabilities. */
  capabilities: Record<string, 'active' | 'inactive' | 'pending'>;
  settings: { payouts: { schedule: { interval: string } } };
  /** Only in this stand-in: money that didn't come from its payments. */
  opening_balance: number;
  /** Only in this stand-in: the platform's access has ended. */
  is_disconnected?: boolean;
}

interface AccountLink {
  object: 'account_link';
  id: string;
  url: string;
  account: string;
  return_url: string;
  refresh_url: string;
  is_used?: boolean;
}

export interface Payout {
  object: 'payout';
  id: string;
  account: string;
  status: 'pending' | 'failed';
  amount: number;
  currency: string;
  destination: string;
  arrival_date: number;
  metadata?: Metadata;
}

export interface Refund {
  object: 'refund';
  id: string;
  payment_intent: string;
  status: 'pending' | 'succeeded' | 'failed';
  amount: number;
  created: number;
  /** Only in this stand-in: how much of the platform's fee went back with this refund. */
  fee_refunded: number;
}

/** A refund of the platform's fee alone. */
export interface FeeRefund {
  object: 'fee_refund';
  id: string;
  payment_intent: string;
  amount: number;
}

export interface Dispute {
  object: 'dispute';
  id: string;
  payment_intent: string;
  status: 'needs_response' | 'won' | 'lost';
  amount: number;
}

/** A bank's page on which an owner shares accounts. */
export interface BankSession {
  object: 'bank_session';
  id: string;
  client_secret: string;
  holder: string;
  accounts: string[];
}

export interface BankAccount {
  object: 'bank_account';
  id: string;
  holder: string;
  consent: string;
  bank: 'live' | 'test';
  last4: string;
  balance: number;
  agreed_at: string;
  is_unconfirmed: boolean;
  is_subscribed?: boolean;
  is_ended?: boolean;
}

export interface BankLine {
  object: 'bank_line';
  id: string;
  account: string;
  description: string;
  /** Below 0 for money out. */
  cents: number;
  currency: string;
  status: 'pending' | 'posted' | 'void';
  day: string;
}

type Stored =
  | BankSession
  | BankAccount
  | BankLine
  | PaymentIntent
  | Session
  | Customer
  | PaymentMethod
  | Mandate
  | SetupIntent
  | Account
  | AccountLink
  | Payout
  | Refund
  | FeeRefund
  | Dispute;
type Kind = Stored['object'];
type OfKind<K extends Kind> = Extract<Stored, { object: K }>;

/** The processor's refusal, with its status and the fields of its `error`. */
export class CardsError extends Error {
  readonly status: 400 | 402 | 403 | 404 | 429;
  readonly details: object;
  constructor(status: CardsError['status'], message: string, details: object = {}) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

export const newId = (prefix: string) => `${prefix}_${randomBytes(12).toString('hex')}`;
export const nowInSeconds = () => Math.floor(Date.now() / 1000);

export type Ledger = ReturnType<typeof openLedger>;

/** Kept in a file: the database still names these objects after a restart. */
export function openLedger(file: string) {
  const stored: Stored[] = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : [];
  const objects = new Map(stored.map((object) => [object.id, object]));
  function putAll<T extends Stored>(added: T[]): T[] {
    for (const object of added) objects.set(object.id, object);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(`${file}.new`, JSON.stringify([...objects.values()]));
    renameSync(`${file}.new`, file);
    return added;
  }
  return {
    putAll,
    put: <T extends Stored>(object: T): T => putAll([object])[0]!,
    has: (id: string) => objects.has(id),
    get<K extends Kind>(kind: K, id: string): OfKind<K> {
      const object = objects.get(id);
      if (object?.object !== kind)
        throw new CardsError(404, `No such ${kind}: '${id}'`, { code: 'resource_missing' });
      return object as OfKind<K>;
    },
    /** Oldest first. */
    list: <K extends Kind>(kind: K) =>
      [...objects.values()].filter((one): one is OfKind<K> => one.object === kind),
  };
}
