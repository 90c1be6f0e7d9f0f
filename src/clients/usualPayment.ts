import type { Database } from '@/core/database';
import { t, type TextKey } from '@/i18n/messages';
import {
  hasUsableInstructions,
  howToPayLines,
  PAYMENT_METHOD_ORDER,
} from '../../supabase/functions/_shared/invoices/instructions';

// A US business can note how each client usually pays it.

const USUAL_PAYMENT_METHODS = [...PAYMENT_METHOD_ORDER, 'card', 'bank_transfer'] as const;
export type UsualPaymentMethod = (typeof USUAL_PAYMENT_METHODS)[number];

export type PaymentProfile = Partial<
  Pick<
    Database['public']['Tables']['profiles']['Row'],
    'payment_instructions' | 'stripe_onboarded' | 'online_payments_disabled'
  >
>;

const LABEL_KEYS: Record<UsualPaymentMethod, TextKey> = {
  zelle: 'howToPay.zelle',
  venmo: 'howToPay.venmo',
  cash_app: 'howToPay.cashApp',
  check: 'howToPay.check',
  cash: 'howToPay.cash',
  card: 'howToPay.valCard',
  bank_transfer: 'howToPay.bankTransfer',
};

const isUsualPaymentMethod = (value: unknown): value is UsualPaymentMethod =>
  USUAL_PAYMENT_METHODS.some((method) => method === value);

export const usualPaymentLabel = (method?: string | null): string =>
  t(isUsualPaymentMethod(method) ? LABEL_KEYS[method] : 'howToPay.notSet');

/** The label of a client's payment method, with a note if the business no longer takes it. */
export function chosenPaymentLabel(method: string | null, choices: readonly UsualPaymentMethod[]): string {
  const label = usualPaymentLabel(method);
  const isOff = isUsualPaymentMethod(method) && !choices.includes(method);
  return isOff ? t('howToPay.offInSettings', { method: label }) : label;
}

export const businessHasHowToPay = (profile?: PaymentProfile | null): boolean =>
  hasUsableInstructions(profile?.payment_instructions);

export const takesCardsOnline = (profile?: PaymentProfile | null): boolean =>
  !!profile?.stripe_onboarded && profile.online_payments_disabled !== true;

export function usualPaymentChoices(profile?: PaymentProfile | null): UsualPaymentMethod[] {
  const instructed = howToPayLines(profile?.payment_instructions).map(({ method }) => method);
  return takesCardsOnline(profile) ? [...instructed, 'card'] : instructed;
}
