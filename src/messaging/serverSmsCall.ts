import { getClient } from '@/core/backend/state';
import { functionRefusalOf, replyOf } from '@/core/net';

const CALL_MS = 30_000;

/** Calls a texting function. Returns its answer or refusal, or null if none came. */
export async function callSms(
  name: 'sms-send' | 'sms-sender-setup' | 'sms-pack-checkout',
  body: object,
): Promise<{ status: number; answer: unknown } | null> {
  try {
    return { status: 200, answer: await replyOf(getClient().functions.invoke(name, { body }), CALL_MS) };
  } catch (failure) {
    const refusal = functionRefusalOf(failure);
    return refusal && { status: refusal.status, answer: refusal.body };
  }
}
