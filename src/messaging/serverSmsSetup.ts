import { z } from 'zod';
import { getCachedBusinessId } from '@/core/identity';
import { fromCents, twoDecimals } from '@/core/money';
import { signInPage } from '@/platform/signInPage';
import { STRIPE_RETURN_LINK } from '../../supabase/functions/_shared/cards/accountWire';
import { publishSmsStatus } from './serverSms';
import { RefusalAnswer, type ServerSmsStatus, StatusAnswer } from './serverSmsAnswers';
import { callSms } from './serverSmsCall';

// What the owner does in the settings: turning texts on, and buying more of them. Nothing here throws.

export type SmsSetupResult =
  | { ok: true; status: ServerSmsStatus }
  /** `fields` are those of the form that were refused. */
  | { ok: false; error: string; fields?: unknown[] };

async function setUp(body: object): Promise<SmsSetupResult> {
  const businessId = getCachedBusinessId();
  const reply = await callSms('sms-sender-setup', body);
  if (reply?.status !== 200) return { ok: false, error: 'network' };
  const status = StatusAnswer.safeParse(reply.answer).data;
  if (!status) {
    const { error, fields } = RefusalAnswer.parse(reply.answer);
    return { ok: false, error: error ?? 'internal', fields };
  }
  publishSmsStatus(businessId, status);
  return { ok: true, status };
}

export const startSmsSetup = (form: Record<string, unknown>) => setUp({ action: 'start', form });
export const adoptSharedSmsNumber = () => setUp({ action: 'start' });
export const refreshSmsSetup = () => setUp({ action: 'refresh' });
export const saveSmsSettings = (settings: { reminders_enabled?: boolean }) =>
  setUp({ ...settings, action: 'settings' });

const CheckoutAnswer = z.object({ ok: z.literal(true), url: z.string().startsWith('https://') });

export async function startSmsPackCheckout(): Promise<
  { ok: true; url: string } | { ok: false; error: string }
> {
  const reply = await callSms('sms-pack-checkout', { action: 'checkout' });
  const error = RefusalAnswer.parse(reply?.answer).error ?? (reply?.status === 200 ? 'internal' : 'network');
  return CheckoutAnswer.safeParse(reply?.answer).data ?? { ok: false, error };
}

/** The processor tells the backend of the payment, so how the page ends doesn't matter. */
export async function openSmsPackCheckout(url: string): Promise<void> {
  await signInPage.open(url, STRIPE_RETURN_LINK).catch(() => {});
  signInPage.close();
}

export function packPriceLabel(offer: NonNullable<ServerSmsStatus['packOffer']>): string {
  const [amount, currency] = [fromCents(offer.amountCents), offer.currency.toUpperCase()];
  try {
    const decimals = { minimumFractionDigits: 0, maximumFractionDigits: 2 };
    return amount.toLocaleString('en-US', { style: 'currency', currency, ...decimals });
  } catch {
    return `${twoDecimals(amount)} ${currency}`;
  }
}
