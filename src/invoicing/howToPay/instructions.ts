import { isLikelyEmail } from '@/clients/form/contactText';
import { t, type TextKey } from '@/i18n/messages';
import {
  howToPayLines,
  type InstructedMethod,
  PAYMENT_METHOD_ORDER,
} from '../../../supabase/functions/_shared/invoices/instructions';

/** How clients pay a US business outside the app. An untouched method is absent. */
export type PaymentInstructions = {
  v?: 1;
  zelle?: { on?: boolean; to?: string };
  venmo?: { on?: boolean; handle?: string };
  cash_app?: { on?: boolean; tag?: string };
  check?: { on?: boolean; payable_to?: string; mail_to?: string };
  cash?: { on?: boolean };
};

export type InstructionErrors = Partial<Record<InstructedMethod, TextKey>>;

const MAX_LENGTH = 200;

export const isOn = (method?: { on?: unknown }): boolean => method?.on === true;

/** The column takes any JSON, so a stored field isn't always a string. */
export const textOf = (field: unknown): string => (typeof field === 'string' ? field : '');

const trimmed = (field: unknown) => textOf(field).trim();
const venmoHandle = (field: unknown) => trimmed(field).replace(/^@/, '').trim();
const cashTag = (field: unknown) => trimmed(field).replace(/^\$/, '').trim();

const isUsPhone = (text: string) => /^1?\d{10}$/.test(text.replace(/\D/g, '')) && !/[a-z]/i.test(text);

function problemOf(method: InstructedMethod, value: PaymentInstructions): TextKey | null {
  switch (method) {
    case 'zelle': {
      const to = trimmed(value.zelle?.to);
      if (!to) return 'howToPay.errZelleEmpty';
      return isLikelyEmail(to) || isUsPhone(to) ? null : 'howToPay.errZelleInvalid';
    }
    case 'venmo': {
      const handle = venmoHandle(value.venmo?.handle);
      if (!handle) return 'howToPay.errVenmoEmpty';
      return /^[\w-]{5,30}$/.test(handle) ? null : 'howToPay.errVenmoInvalid';
    }
    case 'cash_app': {
      const tag = cashTag(value.cash_app?.tag);
      if (!tag) return 'howToPay.errCashAppEmpty';
      return /^\w{1,20}$/.test(tag) ? null : 'howToPay.errCashAppInvalid';
    }
    case 'check':
      return trimmed(value.check?.payable_to) ? null : 'howToPay.errCheckEmpty';
    case 'cash':
      return null;
  }
}

/** The problems of the methods that are on, in the editor's order. Empty when all is well. */
export function validatePaymentInstructions(value: PaymentInstructions): InstructionErrors {
  const errors: InstructionErrors = {};
  for (const method of PAYMENT_METHOD_ORDER) {
    const problem = isOn(value[method]) && problemOf(method, value);
    if (problem) errors[method] = problem;
  }
  return errors;
}

// The database refuses a text that ends in half an emoji.
const cut = (text: string) => text.slice(0, MAX_LENGTH).replace(/[\uD800-\uDBFF]$/, '');

/** Tidies the instructions for storage. A method that is off keeps its texts, for when it is switched on again. */
export function normalizePaymentInstructions(value: PaymentInstructions): PaymentInstructions {
  const { zelle, venmo, cash_app, check, cash } = value;
  return {
    v: 1,
    ...(zelle && { zelle: { on: isOn(zelle), to: cut(trimmed(zelle.to)) } }),
    ...(venmo && { venmo: { on: isOn(venmo), handle: cut(venmoHandle(venmo.handle)) } }),
    ...(cash_app && { cash_app: { on: isOn(cash_app), tag: cut(cashTag(cash_app.tag)) } }),
    ...(check && {
      check: {
        on: isOn(check),
        payable_to: cut(trimmed(check.payable_to)),
        mail_to: cut(trimmed(check.mail_to)),
      },
    }),
    ...(cash && { cash: { on: isOn(cash) } }),
  };
}

const SUMMARY_WORDS: Record<InstructedMethod, TextKey> = {
  zelle: 'howToPay.zelle',
  venmo: 'howToPay.venmo',
  cash_app: 'howToPay.cashApp',
  check: 'howToPay.valChecks',
  cash: 'howToPay.cash',
};
const SUMMARY_LENGTH = 3;

/** A summary such as "Card · Zelle · Venmo +2". */
export function howToPaySummary(instructions: unknown, cardOn: boolean): string {
  const words = howToPayLines(instructions).map(({ method }) => t(SUMMARY_WORDS[method]));
  if (cardOn) words.unshift(t('howToPay.valCard'));
  const shown = words.slice(0, SUMMARY_LENGTH).join(' · ') || t('howToPay.valNotSetUp');
  const more = words.length - SUMMARY_LENGTH;
  return more > 0 ? `${shown} ${t('howToPay.valMore', { n: more })}` : shown;
}
