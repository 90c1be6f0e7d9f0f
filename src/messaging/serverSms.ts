import { useEffect, useSyncExternalStore } from 'react';
import type { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedCountry, isOperator } from '@/core/identity';
import { refusalOf, replyOf } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { randomUuid } from '@/platform/uuid';
import {
  PreviewAnswer,
  refusalIn,
  SentAnswer,
  StatusAnswer,
  type ServerSmsStatus,
  type SmsError,
} from './serverSmsAnswers';

/** Whether the backend sends texts to clients, for the businesses that may use it. */
export const SERVER_SMS_ENABLED: boolean = true;

export const isAuSms = (): boolean => getCachedCountry() === 'AU';

export const serverSmsAvailableHere = (): boolean =>
  (isAuSms() || getCachedCountry() === 'US') && !isOperator();

export const serverOnMyWayAllowed = (status: ServerSmsStatus | null): boolean =>
  !!status && status.country !== 'US';

const CALL_MS = 30_000;

/** What a function answered, a refusal too. Null when no answer came. */
async function call(name: string, body: object): Promise<{ status: number; answer: unknown } | null> {
  try {
    return { status: 200, answer: await replyOf(getClient().functions.invoke(name, { body }), CALL_MS) };
  } catch (failure) {
    const refusal = refusalOf(failure);
    return refusal && { status: refusal.status, answer: refusal.body };
  }
}

const FRESH_MS = 60_000;
const NOT_OPEN_MS = 10 * 60_000;

type BusinessId = ReturnType<typeof getCachedBusinessId>;
let kept: { businessId: BusinessId; freshUntil: number; status: ServerSmsStatus | null } | undefined;
let running: { businessId: BusinessId; answer: Promise<ServerSmsStatus | null> } | undefined;
const listeners = new Set<() => void>();

const keptStatus = () => (kept?.businessId === getCachedBusinessId() ? kept.status : null);

/** How the business stands with its texts, or null when it can't send any now. Never fails. */
export async function fetchServerSmsStatus(force = false): Promise<ServerSmsStatus | null> {
  if (!serverSmsAvailableHere()) return null;
  const businessId = getCachedBusinessId();
  if (!force && kept?.businessId === businessId && Date.now() < kept.freshUntil) return kept.status;
  if (!force && running?.businessId === businessId) return running.answer;

  const asked = { businessId, answer: readStatus(businessId) };
  running = asked;
  const status = await asked.answer;
  if (running === asked) running = undefined;
  return status;
}

/** The status as the backend gives it now. Null when it doesn't answer: the last good one doesn't stand in. */
export async function fetchConfirmedSmsStatus(): Promise<ServerSmsStatus | null> {
  const before = kept;
  const status = await fetchServerSmsStatus(true);
  return kept === before ? null : status;
}

async function readStatus(businessId: BusinessId): Promise<ServerSmsStatus | null> {
  const reply = await call('sms-sender-setup', { action: 'status' });
  if (businessId !== getCachedBusinessId()) return null;
  const isNotInRegion = reply?.status === 404;
  if (!reply || (reply.status !== 200 && !isNotInRegion)) return keptStatus();

  const status = StatusAnswer.safeParse(reply.answer).data ?? null;
  const isNotOpen = isNotInRegion || ['feature_off', 'not_in_pilot'].includes(refusalIn(reply.answer));
  kept = { businessId, status, freshUntil: Date.now() + (isNotOpen ? NOT_OPEN_MS : FRESH_MS) };
  for (const listener of listeners) listener();
  return status;
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Follows every later read of the status, whoever asks for it. */
export function useServerSmsStatus(enabled: boolean): ServerSmsStatus | null {
  useEffect(() => {
    if (enabled) void fetchServerSmsStatus();
  }, [enabled]);
  return useSyncExternalStore(subscribe, () => (enabled && serverSmsAvailableHere() ? keptStatus() : null));
}

/** The backend words the text itself, from the template and the job or invoice. */
export interface SmsRequest {
  clientId: string;
  template:
    | 'on_my_way'
    | 'booking_confirmation'
    | 'booking_reschedule'
    | 'day_before'
    | 'invoice_send'
    | 'invoice_reminder';
  jobId?: string | null;
  invoiceId?: string | null;
  /** When we arrive, in words */
  eta?: string | null;
}

export type SmsResult = z.infer<typeof SentAnswer> | { ok: false; error: SmsError };

const fieldsOf = ({ clientId, template, jobId, invoiceId, eta }: SmsRequest) => ({
  client_id: clientId,
  template,
  job_id: jobId || undefined,
  invoice_id: invoiceId || undefined,
  eta: eta || undefined,
});

/** Stands for one text: with the same key, a second try sends no second one. */
export const newIdempotencyKey = randomUuid;

export async function sendServerSms(
  request: SmsRequest & { sendAfter?: string | null; idempotencyKey: string },
): Promise<SmsResult> {
  const body = {
    action: 'send',
    ...fieldsOf(request),
    send_after: request.sendAfter || undefined,
    idempotency_key: request.idempotencyKey,
  };
  for (let tries = 0; tries < 2; tries++) {
    const reply = await call('sms-send', body);
    if (!reply) continue; // the text may have gone: the key keeps it from going twice
    return SentAnswer.safeParse(reply.answer).data ?? { ok: false, error: refusalIn(reply.answer) };
  }
  return { ok: false, error: 'network' };
}

/** The text as it would go, or null when the backend doesn't tell. */
export async function previewServerSms(
  request: SmsRequest,
): Promise<{ body: string; segments: number } | null> {
  const reply = await call('sms-send', { action: 'preview', ...fieldsOf(request) });
  return PreviewAnswer.safeParse(reply?.answer).data ?? null;
}

const REASON_KEYS = new Map<string, TextKey>([
  ['after_visit', 'sms.reason.after_visit'],
  ['allowance_used', 'sms.reason.allowance_used'],
  ['already_scheduled', 'sms.reason.already_scheduled'],
  ['already_sent', 'sms.reason.already_sent'],
  ['bad_send_time', 'sms.reason.bad_send_time'],
  ['network', 'sms.reason.network'],
  ['no_booking', 'sms.reason.no_booking'],
  ['no_business_name', 'sms.reason.no_business_name'],
  ['no_consent', 'sms.reason.no_consent'],
  ['no_contact_phone', 'sms.reason.no_contact_phone'],
  ['no_phone', 'sms.reason.no_phone'],
  ['no_phone_au', 'sms.reason.no_phone_au'],
  ['no_sender', 'sms.reason.no_sender'],
  ['not_configured', 'sms.reason.not_configured'],
  ['not_in_pilot', 'sms.reason.not_in_pilot'],
  ['opted_out', 'sms.reason.opted_out'],
  ['outside_hours', 'sms.reason.outside_hours'],
  ['provider_error', 'sms.reason.provider_error'],
  ['sender_not_approved', 'sms.reason.sender_not_approved'],
  ['unconfirmed', 'sms.reason.unconfirmed'],
]);

/** Why a text did not go, as the end of a sentence. */
export function smsReasonText(code: string): string {
  const reason = code === 'no_phone' && isAuSms() ? 'no_phone_au' : code;
  return t(REASON_KEYS.get(reason) ?? 'sms.reason.generic');
}

interface TextsNeedingYou {
  /** Unread. */
  replies: number;
  /** Not delivered, and nobody has seen it. */
  failed: number;
  /** When all of them are of one client. */
  clientId: string | null;
}

/** Null while unknown: the backend takes no texts yet. */
export const countSmsNeedsYou = async (_businessId: string): Promise<TextsNeedingYou | null> => null;
