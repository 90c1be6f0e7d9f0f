/*
 * Checks the short texts of the settings list and the rule that holds reminders back, by running
 * tables of cases through `summaryOf` and `areRemindersBlocked`. A case names only what differs
 * from a common starting point, which `settingsWith` builds from the store's state, a made-up row
 * and the form that `formOf` makes of an empty object. The role is set before each test because
 * both functions ask `isOwner` on their way.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Row } from '@/core/database';
import { setCachedRole } from '@/core/identity';
import type { ProfileForm, SettingsState } from '../types';
import { formOf } from './load';
import { settingsStore } from './store';
import { areRemindersBlocked, summaryOf } from './summaries';
import type { SettingsView } from './views';

beforeEach(() => setCachedRole('admin'));

const PHONE = { hasCrew: false, language: 'en', theme: 'light' } as const;
/**
 * The key `payment_instructions` has to be present, even as null: `canSetHowToPay` tests for it
 * with `in`, and without it the Zelle case would take the Stripe path.
 */
const ROW = { payment_instructions: null, stripe_account_id: 'acct_1' } as Row<'profiles'>;

function settingsWith(profile: Partial<ProfileForm>, others: Partial<SettingsState> = {}): SettingsState {
  // The order matters: `others` comes last so that a case can replace `row` with null, while
  // `profile` is merged field by field over the empty form.
  return { ...settingsStore().get(), row: ROW, profile: { ...formOf({}), ...profile }, ...others };
}

const ZELLE = { zelle: { on: true, to: 'lee@lees.example' } };

// The columns are the view, changes to the form, changes to the rest of the state, and the text.
// Without a row "paid" says nothing, yet "team" still has its text. A bank switch that is on
// without an account number counts as no bank details, while a PayID counts without the switch.
test.each<[SettingsView, Partial<ProfileForm>, Partial<SettingsState>, string | undefined]>([
  ['hours', {}, { defaultHours: '7,5', useCustomSchedule: true }, '07:30 start · 7,5 h/day · custom days'],
  ['paid', { country: 'GB', stripe_onboarded: true }, {}, 'Stripe connected · AutoPay limit £200'],
  ['paid', { show_bank_on_invoices: true, bank_account: '1234' }, {}, 'Bank details on invoices'],
  ['paid', { country: 'AU', pay_id: 'lee@lees.example' }, {}, 'Bank details on invoices'],
  ['paid', { show_bank_on_invoices: true }, {}, 'Set up card and bank payments'],
  ['paid', { country: 'US', stripe_onboarded: true, payment_instructions: ZELLE }, {}, 'Card · Zelle'],
  ['paid', {}, { row: null }, undefined],
  ['team', {}, { row: null }, 'Set Up Team'],
  [
    'banktax',
    { country: 'CA', is_gst_registered: true },
    {},
    'GST/HST registered · Bank details not on invoices',
  ],
  ['invoicing', {}, { quoteValidDays: null }, "Send by Automatic (each client's last used)"],
  [
    'invoicing',
    {},
    { invoiceDelivery: 'both', quoteValidDays: 14 },
    'Send by Email + SMS · Quotes valid 14 days',
  ],
  ['timers', { country: 'US' }, {}, 'Auto Job Timer, clock-in, drive recording'],
  ['timers', { country: 'GB' }, {}, "Auto Job Timer, clock-in. Drives can't be recorded in your country."],
  ['alerts', { push_enabled: false }, { briefingTime: '6am' }, 'Push off · Briefing 6am'],
])('%s with %j and %j says "%s"', (view, profile, others, summary) => {
  expect(summaryOf(view, settingsWith(profile, others), PHONE)).toBe(summary);
});

const BANK = { bank_bsb: '062-000', bank_account: '1234', show_bank_on_invoices: true };

// The last column is true when reminders are held back. A BSB of one space counts as missing, and
// a state without a row is never blocked.
test.each<[string, Partial<ProfileForm>, Partial<SettingsState>, boolean]>([
  ['nothing is set up', {}, {}, true],
  ['cards are taken', { stripe_onboarded: true }, {}, false],
  ['card payments are switched off', { stripe_onboarded: true }, { onlinePayments: false }, true],
  ['the bank account is shown', BANK, {}, false],
  ['the account has no BSB', { ...BANK, bank_bsb: ' ' }, {}, true],
  ['clients can use a PayID', { country: 'AU', pay_id: 'lee@lees.example' }, {}, false],
  ['clients can use Zelle', { payment_instructions: ZELLE }, {}, false],
  ['nothing has been loaded', {}, { row: null }, false],
])('whether reminders are held back when %s', (_case, profile, others, isBlocked) => {
  expect(areRemindersBlocked(settingsWith(profile, others))).toBe(isBlocked);
});
