import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { dataOf, replyOf, withTimeout } from '@/core/net';
import type { SetupLinkRequest } from '../../supabase/functions/_shared/cards/wire';
import type { SetupEmailRequest } from '../../supabase/functions/_shared/mail/wire';

const SHORT_MS = 8000;
const CALL_MS = 15_000;

const activeFor = (businessId: string, clientId: string) =>
  ({ client_id: clientId, merchant_id: businessId, mandate_status: 'active' }) as const;

export const fetchActiveAuthority = (businessId: string, clientId: string) =>
  dataOf(
    getClient()
      .from('payment_authorities')
      .select('autopay_state, is_paused, paused_by, max_amount, was_declined')
      .match(activeFor(businessId, clientId))
      .maybeSingle(),
  );

/** Returns false if the client has no active AutoPay. */
export async function setAutopayPaused(businessId: string, clientId: string, isPaused: boolean) {
  const update = getClient().from('payment_authorities').update({ is_paused: isPaused });
  try {
    const changed = await dataOf(update.match(activeFor(businessId, clientId)).select('id'), SHORT_MS);
    return changed.length > 0;
  } catch (failure) {
    // The change may have been saved, although its answer was lost.
    const authority = await withTimeout(fetchActiveAuthority(businessId, clientId), SHORT_MS);
    if (authority?.is_paused !== isPaused) throw failure;
    return true;
  }
}

const word = z.string().optional().catch(undefined);
const flag = z.boolean().optional().catch(undefined);
const SetupAnswer = z
  .object({ success: flag, code: word, error: word, url: word, cardUrl: word, shortLinkFailed: flag })
  .catch({});

export async function requestSetupLink(body: SetupLinkRequest) {
  const { data, error } = await withTimeout(getClient().auth.getSession(), SHORT_MS);
  if (!data.session) throw error ?? new Error('Not logged in');
  const call = getClient().functions.invoke('stripe-create-setup-link', { body });
  return SetupAnswer.parse(await replyOf(call, CALL_MS));
}

/** Returns true if the e-mail will be sent later. */
export async function requestSetupEmail(body: SetupEmailRequest): Promise<boolean> {
  const call = getClient().functions.invoke('send-autopay-setup-email', { body });
  return SetupAnswer.parse(await replyOf(call, CALL_MS)).code === 'waiting';
}
