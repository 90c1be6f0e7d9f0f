import { useEffect, useSyncExternalStore } from 'react';
import { z } from 'zod';
import { useLoad } from '@/app/ui/useLoad';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedCountry, isOperator, onAuthCachesCleared } from '@/core/identity';
import { isRecord } from '@/core/json';
import { dataOf } from '@/core/net';
import { readCopy } from '@/core/offline/readCopy';
import { createListeners } from '@/core/store';
import { t, type TextKey } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { randomUuid } from '@/platform/uuid';
import { type SmsTemplate, TEXTING_COUNTRIES } from '../../supabase/functions/_shared/sms/wire';
import {
  PreviewAnswer,
  refusalIn,
  SentAnswer,
  StatusAnswer,
  type ServerSmsStatus,
  type SmsError,
} from './serverSmsAnswers';
import { callSms } from './serverSmsCall';

/** Whether the backend sends texts to clients at all. */
export const SERVER_SMS_ENABLED: boolean = true;

const isAuSms = (): boolean => getCachedCountry() === 'AU';

export const serverSmsAvailableHere = (): boolean =>
  TEXTING_COUNTRIES.some((country) => country === getCachedCountry()) && !isOperator();

export const serverOnMyWayAllowed = (status: ServerSmsStatus | null): boolean =>
  !!status && status.country !== 'US';

/** With fewer credits left, the settings show a warning. */
export const LOW_CREDITS = 25;

const FRESH_MS = 60_000;
const NOT_OPEN_MS = 10 * 60_000;

/** Texting isn't open to this account or region, isn't offered in its country, or its status can't be read. */
export type SmsUnavailable = 'not_open' | 'not_here' | 'error';

const UNAVAILABLE: Partial<Record<SmsError, SmsUnavailable>> = {
  feature_off: 'not_open',
  not_in_pilot: 'not_open',
  not_us: 'not_here',
};

type BusinessId = ReturnType<typeof getCachedBusinessId>;
let kept: { businessId: BusinessId; freshUntil: number; status: ServerSmsStatus | null } | undefined;
let running: { businessId: BusinessId; answer: Promise<ServerSmsStatus | null> } | undefined;
let mark: { businessId: BusinessId; reason: SmsUnavailable } | undefined;
const { subscribe, notify } = createListeners();

const keptStatus = () => (kept?.businessId === getCachedBusinessId() ? kept.status : null);

export const getServerSmsUnavailable = (): SmsUnavailable | null =>
  mark?.businessId === getCachedBusinessId() ? mark.reason : null;

/** The business's texting status, or null if texting isn't available now. Never fails. */
export async function fetchServerSmsStatus(force = false): Promise<ServerSmsStatus | null> {
  if (!serverSmsAvailableHere()) return null;
  const businessId = getCachedBusinessId();
  if (!force && kept?.businessId === businessId && Date.now() < kept.freshUntil) return kept.status;
  if (!force && running?.businessId === businessId) return running.answer;

  const asked = { businessId, answer: fetchStatus(businessId) };
  running = asked;
  const status = await asked.answer;
  if (running === asked) running = undefined;
  return status;
}

/** Reads the status from the backend. Null if the backend doesn't answer, even if an older status is known. */
export async function fetchConfirmedSmsStatus(): Promise<ServerSmsStatus | null> {
  const before = lastAnswered;
  const status = await fetchServerSmsStatus(true);
  return lastAnswered === before ? null : status;
}

let reads = 0;
/** The newest read with an answer. Late answers to older reads are ignored. */
let lastAnswered = 0;

async function fetchStatus(businessId: BusinessId): Promise<ServerSmsStatus | null> {
  const place = ++reads;
  const [reply] = await Promise.all([
    callSms('sms-sender-setup', { action: 'status' }),
    kept ? null : showDeviceCopy(),
  ]);
  if (businessId !== getCachedBusinessId()) return null;
  if (place < lastAnswered) return keptStatus();
  if (reply?.status === 200) lastAnswered = place;
  if (reply?.status === 200) {
    void storage.set(KEY, JSON.stringify({ businessId, answer: reply.answer })).catch(() => {});
    const status = StatusAnswer.safeParse(reply.answer).data;
    publishSmsStatus(businessId, status ?? UNAVAILABLE[refusalIn(reply.answer)] ?? 'error');
  } else if (reply?.status === 404) publishSmsStatus(businessId, 'not_open');
  else if (!keptStatus()) {
    mark = { businessId, reason: 'error' };
    notify();
  }
  return keptStatus();
}

// The last answer is stored on the phone, to be shown until the next one comes.

const KEY = 'tavrel.smsStatus.v1';
const DeviceCopy = z.object({ businessId: z.string(), answer: StatusAnswer });

async function showDeviceCopy(): Promise<void> {
  const copy = DeviceCopy.safeParse(await readCopy(KEY)).data;
  if (kept || !copy || copy.businessId !== getCachedBusinessId()) return;
  kept = { businessId: copy.businessId, freshUntil: 0, status: copy.answer };
  notify();
}

onAuthCachesCleared(() => void storage.remove(KEY).catch(() => {}));

/** Stores the backend's answer for the business, and updates the screens. */
export function publishSmsStatus(businessId: BusinessId, answer: ServerSmsStatus | SmsUnavailable): void {
  if (businessId !== getCachedBusinessId()) return;
  const freshUntil = Date.now() + (answer === 'not_open' ? NOT_OPEN_MS : FRESH_MS);
  kept = { businessId, freshUntil, status: typeof answer === 'string' ? null : answer };
  mark = typeof answer === 'string' ? { businessId, reason: answer } : undefined;
  notify();
}

/** The texting status. Updates after every read, whoever started it. */
export function useServerSmsStatus(enabled: boolean): ServerSmsStatus | null {
  useEffect(() => {
    if (enabled) void fetchServerSmsStatus();
  }, [enabled]);
  return useSyncExternalStore(subscribe, () => (enabled && serverSmsAvailableHere() ? keptStatus() : null));
}

/** Returns a function that says whether a client with a mobile number can be texted. */
export function useCanServerText(enabled: boolean): (clientId: string) => boolean {
  const status = useServerSmsStatus(enabled);
  const canText = status?.step === 'approved' && status.usage.left > 0;
  const { data: untexted } = useLoad<string[]>(async () => (canText ? fetchUntexted() : []), [canText]);
  return (clientId) => canText && !!untexted && !untexted.includes(clientId);
}

/** The clients who have answered STOP. Empty if they can't be read: the server checks again when it sends. */
async function fetchUntexted(): Promise<string[]> {
  const p_business_id = getCachedBusinessId();
  const read = getClient().rpc('clients_without_texts', { p_business_id }).select('id');
  return dataOf(read).then(
    (clients) => clients.map(({ id }) => id),
    () => [],
  );
}

export const useServerSmsUnavailable = () => useSyncExternalStore(subscribe, getServerSmsUnavailable);

/** The backend writes the text itself, from the template and the job or invoice. */
export interface SmsRequest {
  clientId: string;
  template: SmsTemplate;
  jobId?: string | null;
  invoiceId?: string | null;
  /** The visit's day as known here. If it has changed, nothing is sent. */
  visitDate?: string | null;
  /** The arrival time, such as "14:15" or "14:15 - 14:30". */
  eta?: string | null;
}

export type SmsResult = z.infer<typeof SentAnswer> | { ok: false; error: SmsError };

const fieldsOf = ({ clientId, template, jobId, invoiceId, visitDate, eta }: SmsRequest) => ({
  client_id: clientId,
  template,
  job_id: jobId || undefined,
  invoice_id: invoiceId || undefined,
  visit_date: visitDate || undefined,
  eta: eta || undefined,
});

/** Requests with the same key send only one text. */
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
    const reply = await callSms('sms-send', body);
    if (!reply) continue; // the text may have been sent: the key prevents a second one
    const sent = SentAnswer.safeParse(reply.answer).data;
    if (sent) return sent;
    // If the first try got no answer, it may have sent the text. If the second try then fails with "internal", we
    // still don't know whether the text was sent.
    const error = refusalIn(reply.answer);
    return { ok: false, error: tries > 0 && error === 'internal' ? 'unconfirmed' : error };
  }
  return { ok: false, error: 'network' };
}

/** The text as the client would get it, or null if the backend refuses. Throws if no answer comes. */
export async function previewServerSms(
  request: SmsRequest,
): Promise<{ body: string; segments: number } | null> {
  const reply = await callSms('sms-send', { action: 'preview', ...fieldsOf(request) });
  if (!reply) throw new Error('No answer');
  return PreviewAnswer.safeParse(reply.answer).data ?? null;
}

/** Returns whether the backend has confirmed the cancelling, or null if no answer came. */
export async function cancelHeldSms(messageId: string): Promise<boolean | null> {
  if (!serverSmsAvailableHere()) return false;
  const reply = await callSms('sms-send', { action: 'cancel', message_id: messageId });
  return reply && isRecord(reply.answer) && reply.answer.ok === true;
}

/** After these errors the text may have been sent: don't send it again with a new key, or from the phone. */
export const mayHaveGone = (error: SmsError): boolean => error === 'network' || error === 'unconfirmed';

const REASON_KEYS = new Map<string, TextKey>([
  ['after_visit', 'sms.reason.after_visit'],
  ['allowance_used', 'sms.reason.allowance_used'],
  ['already_scheduled', 'sms.reason.already_scheduled'],
  ['already_sent', 'sms.reason.already_sent'],
  ['bad_send_time', 'sms.reason.bad_send_time'],
  ['day_limit', 'sms.reason.day_limit'],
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
  ['visit_moved', 'sms.reason.visit_moved'],
]);

/** A reason code in words, as the end of a sentence. */
export function smsReasonText(code: string): string {
  const reason = code === 'no_phone' && isAuSms() ? 'no_phone_au' : code;
  return t(REASON_KEYS.get(reason) ?? 'sms.reason.generic');
}
