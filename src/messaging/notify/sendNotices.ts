import type { Temporal } from 'temporal-polyfill';
import { functionRefusalOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { nowIn } from '@/core/clock';
import { BAD_SEND_TIME, MOST_IN_BATCH } from '../../../supabase/functions/_shared/mail/wire';
import type { SmsTemplate } from '../../../supabase/functions/_shared/sms/wire';
import { openSMS } from '../handOff';
import { fetchServerSmsStatus, newIdempotencyKey } from '../serverSms';
import { type OwnWordsSent, queueForAll, queueForUnsent } from './bulkEmail';
import { recordTextHandoff } from './deviceHistory';
import { queueBookingEmails } from './notifyData';
import { phoneWording, type Wording } from './phoneWording';
import { type PickedTime, reasonOfRefusal, sendAfterOf, type SendLaterOption } from './sendLater';
import { sendServerText } from './serverText';
import type { Channel, MessageKind, NotifyClient, NotifyOutcome, NotifyVisit, PhoneText } from './types';
import {
  canEmail,
  canEmailKind,
  canText,
  emailOffered,
  firstPerClient,
  planVisits,
  serverTemplateFor,
  sortClients,
  sortVisits,
} from './visitRules';

/** The user's choices in the notify wizard. */
export interface NoticePlan extends Wording {
  /** The ticked visits, even if the chosen time rules them out. Empty if clients were ticked. */
  visits: readonly NotifyVisit[];
  /** The ticked clients, who get the user's own words. Empty if visits were ticked. */
  clients: readonly NotifyClient[];
  kind: MessageKind;
  choice: SendLaterOption;
  picked: PickedTime | null;
  /** The business's zone. */
  zone: string;
  channel: Channel;
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
  /** The backend sends the texts, not the user. */
  isServerRoute: boolean;
}

export interface NoticesSent {
  outcome: NotifyOutcome;
  /** The texts for the user to send one by one. */
  phoneTexts: PhoneText[];
}

/** `at` is null for a notice that is sent at once. */
type Notice = NotifyVisit & { at: Temporal.ZonedDateTime | null };

/** Sends what the backend can send. If a message fails, it is counted, and the next ones are still sent. */
export async function sendNotices(plan: NoticePlan): Promise<NoticesSent> {
  const { kind, channel } = plan;
  const outcome = emptyOutcome();
  const notices = noticesOf(plan, outcome);
  const template = plan.isServerRoute ? serverTemplateFor(kind) : null;
  const areTextsChosen = channel !== 'email';
  const phoneTexts = areTextsChosen && !template ? phoneTextsOf(plan, notices) : [];

  if (areTextsChosen && template) await sendTexts(notices.filter(canText), template, outcome);
  if (channel !== 'sms' && emailOffered(kind)) {
    if (kind === 'own') Object.assign(outcome, await emailOwnWords(plan, notices));
    else await emailNotices(plan, notices.filter(canEmail), outcome);
  }
  return { outcome, phoneTexts };
}

const emptyOutcome = (): NotifyOutcome => ({
  textsSent: 0,
  textsScheduled: 0,
  textsHeld: 0,
  textsWaiting: 0,
  textsNextDay: 0,
  textsRefused: new Map(),
  emailsQueued: 0,
  emailsScheduled: 0,
  emailsWaiting: 0,
  emailsNotQueued: 0,
  emailsUnknown: 0,
  emailsWentNow: false,
  emailsBadTime: false,
  ownWords: null,
});

function countRefused({ textsRefused }: NotifyOutcome, reason: string): void {
  textsRefused.set(reason, (textsRefused.get(reason) ?? 0) + 1);
}

/** Plans the visits again, as a time may have passed since the user chose it. */
function noticesOf({ visits, kind, choice, picked, zone }: NoticePlan, outcome: NotifyOutcome): Notice[] {
  const sorted = sortVisits(visits, 'chronological');
  const plans = planVisits(sorted, kind, choice, picked, zone, nowIn(zone));
  return sorted.flatMap((visit, index) => {
    const visitPlan = plans[index]!;
    if ('at' in visitPlan) return { ...visit, at: visitPlan.at };
    countRefused(outcome, reasonOfRefusal(visitPlan.refused));
    return [];
  });
}

function phoneTextsOf(plan: NoticePlan, notices: readonly Notice[]): PhoneText[] {
  const textFor = ({ clientId, name, phone, useWhatsapp }: NotifyVisit | NotifyClient, text: string) => ({
    clientId,
    name,
    phone: phone ?? '',
    text,
    whatsapp: useWhatsapp,
  });
  if (plan.kind !== 'own') {
    return notices.filter(canText).map((visit) => textFor(visit, phoneWording(visit, plan.kind, plan)));
  }
  const clients = firstPerClient([...sortClients(plan.clients, 'az'), ...notices]);
  return clients.filter(canText).map((client) => textFor(client, plan.ownWords.trim()));
}

const TEXT_COUNTS = {
  sent: 'textsSent',
  scheduled: 'textsScheduled',
  held: 'textsHeld',
  waiting: 'textsWaiting',
  nextDay: 'textsNextDay',
} as const;

/** One after another, so that the credits run out in the order of the visits. */
async function sendTexts(
  notices: readonly Notice[],
  template: SmsTemplate,
  outcome: NotifyOutcome,
): Promise<void> {
  const batchKey = newIdempotencyKey();
  for (const { clientId, jobId, date, eta, at } of notices) {
    const text = { clientId, template, jobId, visitDate: date, eta, sendAfter: sendAfterOf(at) };
    const sent = await sendServerText({ ...text, idempotencyKey: `${batchKey}:${jobId}` });
    if (typeof sent === 'string') outcome[TEXT_COUNTS[sent]] += 1;
    else countRefused(outcome, sent.reason);
  }
  void fetchServerSmsStatus(true); // to show the credits that are left
}

async function emailOwnWords({ clients, ownWords }: NoticePlan, notices: readonly Notice[]) {
  const recipients = firstPerClient([...clients, ...notices].filter((one) => canEmailKind(one, 'own')));
  const clientIds = recipients.map(({ clientId }) => clientId);
  return outcomeOf(await queueForAll(clientIds, ownWords));
}

const outcomeOf = (ownWords: OwnWordsSent) => ({ emailsQueued: ownWords.queued, ownWords });

/** Sends the user's own words again to the clients who may not have got them. */
export async function retryUnsentEmails(
  { outcome, phoneTexts }: NoticesSent,
  ownWords: string,
): Promise<NoticesSent> {
  if (!outcome.ownWords) return { outcome, phoneTexts };
  const sent = await queueForUnsent(outcome.ownWords, ownWords);
  return { outcome: { ...outcome, ...outcomeOf(sent) }, phoneTexts };
}

async function emailNotices(
  { kind, previousDates }: NoticePlan,
  notices: readonly Notice[],
  outcome: NotifyOutcome,
): Promise<void> {
  const request = {
    customNote: '',
    etas: byJobId(notices, ({ eta }) => eta),
    days: byJobId(notices, ({ date }) => date),
    ...(kind === 'reschedule' && { isReschedule: true, previousDates }),
  };
  for (const batch of piecesOf(notices, MOST_IN_BATCH)) {
    const sendAfter = byJobId(batch, ({ at }) => sendAfterOf(at));
    const isTimed = Object.keys(sendAfter).length > 0;
    try {
      const { queued, scheduled, waiting } = await queueBookingEmails({
        ...request,
        jobIds: batch.map(({ jobId }) => jobId),
        ...(isTimed && { sendAfter }),
      });
      outcome.emailsQueued += queued;
      outcome.emailsScheduled += scheduled ?? 0;
      outcome.emailsWaiting += waiting;
      outcome.emailsNotQueued += batch.length - queued;
      if (isTimed && queued && scheduled === undefined) outcome.emailsWentNow = true;
    } catch (failure) {
      const isBadTime = functionRefusalOf(failure)?.message === BAD_SEND_TIME;
      outcome[isBadTime ? 'emailsNotQueued' : 'emailsUnknown'] += batch.length;
      if (isBadTime) outcome.emailsBadTime = true;
    }
  }
}

const byJobId = (notices: readonly Notice[], valueOf: (notice: Notice) => string | null) =>
  Object.fromEntries(
    notices.flatMap((notice) => {
      const value = valueOf(notice);
      return value ? [[notice.jobId, value]] : [];
    }),
  );

export async function openPhoneText({ clientId, phone, text, whatsapp }: PhoneText): Promise<void> {
  void recordTextHandoff(clientId, text);
  await openSMS(phone, text, '', whatsapp);
}
