/*
 * Sends texts by two routes: the backend sends one to each reachable client in a single run, or
 * the phone's texting app opens with one client's text per tap. Both set `sending` before they
 * first wait, which holds off a second tap. The backend route tallies an outcome per client and
 * shows the counts at the end; the phone route keeps its place in `position` and shows a result
 * after the last client.
 */
import { resolveBusinessTz } from '@/core/businessDay';
import { t, tPlural } from '@/i18n/messages';
import { mayBeOnline } from '@/core/connection';
import { nowIn } from '@/core/clock';
import { openSMS, otherAppShown } from '../handOff';
import { recordTextHandoff } from '../notify/deviceHistory';
import { rememberTextTemplate, textBodyFor } from '../notify/quickText';
import { reasonOfRefusal, sendAfterOf } from '../notify/sendLater';
import { sendServerText, type ServerTextOutcome } from '../notify/serverText';
import { fetchServerSmsStatus, newIdempotencyKey } from '../serverSms';
import type { ServerSmsStatus } from '../serverSmsAnswers';
import { confirmSend, emptyResult, showResult } from './sending';
import { planFor, type PlannedText, serverRouteOf } from './serverRoute';
import { isJobText, legacyText } from './templates';
import type { ComposerStore } from './types';

/** Sends a text to each client through the backend, even if the composer is closed meanwhile. */
export async function sendServerTexts(store: ComposerStore, status: ServerSmsStatus | null): Promise<void> {
  const draft = store.get();
  const zone = resolveBusinessTz();
  const route = serverRouteOf(draft, status, nowIn(zone));
  if (draft.send !== 'ready' || !route?.canSend) return;

  store.set({ send: 'sending' });
  const count = draft.reachable.length;
  const isLater = !!route.plans.firstLater;
  const isConfirmed = await confirmSend(store, {
    title: t(isLater ? 'sms.confirmTitleLater' : 'sms.confirmTitle'),
    message: tPlural(isLater ? 'sms.confirmLaterMessage' : 'sms.confirmMessage', count),
    confirmText: tPlural(isLater ? 'sms.scheduleButton' : 'sms.sendButton', count),
  });
  if (!isConfirmed) return store.set({ send: 'ready' });
  if (!(await mayBeOnline())) return store.set({ send: 'ready', error: t('notify.needsInternet') });

  store.set({ error: null });
  const result = emptyResult(draft);
  // With the client's id added, each text in this run has its own key, so a repeated request can
  // be told from a text to another client.
  const batchKey = newIdempotencyKey();
  const now = nowIn(zone); // a picked time may have passed while the dialog was open
  for (const { id } of draft.reachable) {
    const outcome = await sendOne(planFor(draft, route.template, id, now), `${batchKey}:${id}`);
    // An outcome is either a word that COUNTS maps to a counter, or an object with the reason,
    // counted per reason.
    if (typeof outcome === 'string') result[COUNTS[outcome]] += 1;
    else result.serverRefused[outcome.reason] = (result.serverRefused[outcome.reason] ?? 0) + 1;
  }
  showResult(store, result);
  await fetchServerSmsStatus(true); // to show the credits that are left
}

const COUNTS = {
  sent: 'serverSent',
  scheduled: 'serverScheduled',
  held: 'serverHeld',
  waiting: 'serverWaiting',
  nextDay: 'serverNextDay',
} as const;

async function sendOne(text: PlannedText | null, idempotencyKey: string): Promise<ServerTextOutcome> {
  // A client without a plan becomes a refusal, so they show up in the result instead of vanishing
  // from the counts.
  if (!text) return { reason: 'no_booking' };
  if ('refused' in text.plan) return { reason: reasonOfRefusal(text.plan.refused) };
  return sendServerText({ ...text.request, sendAfter: sendAfterOf(text.plan.at), idempotencyKey });
}

/** Hands over the next client's text, which the user sends from their phone. */
export async function openNextText(store: ComposerStore): Promise<void> {
  const draft = store.get();
  const { reachable, position, template } = draft;
  const client = reachable[position];
  if (draft.send !== 'ready' || !client) return;

  store.set({ send: 'sending' });
  const count = reachable.length;
  // Of three texts, only the first asks; at positions 1 and 2 the user has already agreed.
  if (position === 0 && count > 1) {
    const isConfirmed = await confirmSend(store, {
      title: t('phaseB2.confirmSendTitle'),
      message: t('phaseB2.confirmTexts', { count }),
      confirmText: t('phaseB2.confirmOpenTexts', { count }),
    });
    if (!isConfirmed) return store.set({ send: 'ready' });
  }

  const body =
    isJobText(template) && !draft.isTyped
      ? legacyText(draft, template, client)
      : textBodyFor(template, draft.body);
  // If the address is one of the property's numbers, that number's WhatsApp setting counts, even
  // when it is false; the client's own is used if it is null or undefined.
  const propertyContact = draft.billing?.phones?.find(({ phone }) => phone?.trim() === client.address);
  await Promise.all([
    openSMS(client.address, body, '', !!(propertyContact?.use_whatsapp ?? client.use_whatsapp)),
    recordTextHandoff(client.id, body),
    draft.audience === 'one' ? rememberTextTemplate(template) : null,
  ]);
  // `sending` lasts until the other app shows, so an impatient tap doesn't open the next client's
  // text.
  if (count > 1) await otherAppShown();
  store.set({ position: position + 1, send: 'ready' });
  if (position + 1 === count) showResult(store, { ...emptyResult(draft), opened: count });
}
