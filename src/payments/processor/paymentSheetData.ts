import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { FunctionError, replyOf } from '@/core/net';
import type { PaymentSheetRequest } from '../../../supabase/functions/_shared/cards/wire';

const CALL_MS = 20_000;

const text = z.string().nullish();
const Prepared = z.object({
  success: z.literal(true),
  clientSecret: z.string().min(1),
  publishableKey: text,
  stripeAccountId: text,
  merchantCountry: text,
  businessName: text,
});
export type PreparedPayment = z.infer<typeof Prepared>;

const Reply = z.union([
  z
    .object({ success: z.literal(true), code: z.literal('already_paid') })
    .transform(() => 'already_paid' as const),
  Prepared,
  z.object({ error: z.string() }),
]);

/** Has the backend prepare a payment for the sheet. `error` is empty when no reason is known. */
export async function preparePayment(
  body: PaymentSheetRequest,
): Promise<PreparedPayment | 'already_paid' | { error: string }> {
  try {
    return Reply.parse(
      await replyOf(getClient().functions.invoke('create-payment-sheet', { body }), CALL_MS),
    );
  } catch (failure) {
    return { error: failure instanceof FunctionError ? failure.message : '' };
  }
}
