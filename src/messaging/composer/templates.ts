/*
 * Decides which templates a draft can use and which words each one puts into the message field.
 * `templatesFor` picks by audience and channel, and `offeredTemplates` adds the constant ones and
 * drops the day-before text where it doesn't fit. `bodyFor` turns the chosen id into text, and for
 * texts about a visit it goes through `legacyText`, which finds the visit with `serverJobFor`. The
 * same search decides whether a single client is offered the day-before text, so the offer and the
 * wording rest on the same visit.
 */
import { t, type TextKey } from '@/i18n/messages';
import { compareTexts } from '@/core/compareTexts';
import type { SmsTemplate } from '../../../supabase/functions/_shared/sms/wire';
import { COMPOSER_TEMPLATE_NAMES } from '../../../supabase/functions/_shared/templates/templateTypes';
import { offersBookingEmails } from '../notify/emailRules';
import { renderSavedBookingText, renderSavedDayBeforeText } from '../notify/savedTexts';
import type {
  ComposerAudience,
  ComposerClient,
  ComposerJob,
  ComposerState,
  ComposerTemplateId,
  Draft,
  JobTextId,
  SavableTemplateId,
} from './types';

// The message templates that the composer offers, and their texts.

export const TEMPLATE_LABELS: Record<ComposerTemplateId, TextKey> = {
  own: 'phase6.writeOwn',
  blank: 'phase6.blank',
  booking: 'phase6.booking',
  onWay: 'phase6.onWay',
  late: 'phase6.late',
  rain: 'phase6.rain',
  holiday: 'phase6.holiday',
  price: 'phase6.price',
  changeDay: 'phase6.changeDay',
  seasonStart: 'phase6.seasonStart',
  seasonEnd: 'phase6.seasonEnd',
  bookingConfirmText: 'messageTemplates.types.booking_confirmation.name',
  bookingRescheduleText: 'messageTemplates.types.booking_reschedule.name',
  dayBeforeText: 'messageTemplates.types.day_before.name',
};

/**
 * The keys also serve as the runtime list behind `isJobText`. `satisfies` makes the compiler
 * reject a `JobTextId` without an entry here.
 */
const JOB_TEXTS = {
  bookingConfirmText: 'booking_confirmation',
  bookingRescheduleText: 'booking_reschedule',
  dayBeforeText: 'day_before',
} satisfies Record<JobTextId, SmsTemplate>;

const GENERAL_EMAILS = ['holiday', 'price', 'changeDay', 'seasonStart', 'seasonEnd'] as const;
const QUICK_TEXTS = ['blank', 'onWay', 'late', 'rain'] as const;

export const isJobText = (id: ComposerTemplateId): id is JobTextId => id in JOB_TEXTS;

export const isSavable = (id: ComposerTemplateId): id is SavableTemplateId =>
  COMPOSER_TEMPLATE_NAMES.some((name) => name === id);

/** The backend's version of a template, which has its own wording. */
export function serverTemplateFor(id: ComposerTemplateId): SmsTemplate | null {
  if (isJobText(id)) return JOB_TEXTS[id];
  return id === 'onWay' ? 'on_my_way' : null;
}

/** The templates that suit an audience. `offeredTemplates` adds those that are always offered. */
export function templatesFor(
  audience: ComposerAudience,
  { channel, options: { isReschedule = false } }: Pick<ComposerState, 'channel' | 'options'>,
): ComposerTemplateId[] {
  const isAboutVisits = offersBookingEmails(audience, isReschedule);
  if (channel === 'email') return isAboutVisits ? ['booking', ...GENERAL_EMAILS] : [...GENERAL_EMAILS];
  const bookingText = isReschedule ? 'bookingRescheduleText' : 'bookingConfirmText';
  // A text to 'today' that isn't a reschedule gets blank, onWay, late, rain, bookingConfirmText
  // and dayBeforeText, in that order. The day-before text is only a proposal at this point, as
  // `offeredTemplates` may still remove it.
  if (audience === 'today' || audience === 'one') return [...QUICK_TEXTS, bookingText, 'dayBeforeText'];
  return isAboutVisits ? [bookingText] : [];
}

export function offeredTemplates(draft: Draft): ComposerTemplateId[] {
  const always: ComposerTemplateId[] = draft.channel === 'text' ? ['own', 'blank'] : ['own'];
  // The set removes duplicates and keeps the first position. 'blank' can come from both lists, yet
  // appears once, right after 'own'.
  const offered = new Set([...always, ...templatesFor(draft.audience, draft)]);
  if (!isComingTomorrow(draft)) offered.delete('dayBeforeText');
  return [...offered];
}

function isComingTomorrow(draft: Draft): boolean {
  const { clientId, isReschedule } = draft.options;
  if (isReschedule) return false;
  // A single client needs a pending visit tomorrow, whatever the day of the run. A group is judged
  // by the run's day alone.
  return clientId ? !!serverJobFor(draft, clientId, 'day_before') : draft.runDate === draft.tomorrow;
}

/** The visit that a text to this client is about. */
export function serverJobFor(draft: Draft, clientId: string, template: SmsTemplate): ComposerJob | undefined {
  const { runDate, audience, options } = draft;
  const jobs = draft.jobsByClient.get(clientId) ?? [];
  const pending = jobs.filter(({ status }) => status === 'pending');
  // Looks only at tomorrow, so the day of the run and the audience play no part.
  if (template === 'day_before') return pending.find((job) => job.scheduled_date === draft.tomorrow);

  // Searches visits of any status, not just pending ones. The visit named in the options wins over
  // the first one on the run's day, and if neither exists, the rules below apply.
  if (template === 'on_my_way') {
    const onTheRun =
      jobs.find(({ id }) => id === options.onWayVisit?.id) ??
      jobs.find((job) => job.scheduled_date === runDate);
    if (onTheRun) return onTheRun;
  }
  // The status doesn't matter for moved visits either. The first of the client's visits that is
  // listed in `jobIds` is taken, and without `jobIds` there is none.
  if (options.isReschedule) return jobs.find(({ id }) => options.jobIds?.includes(id));

  // Both ends of the range count. If the run is on the 6th and the week ends on the 12th, visits
  // on the 4th, 9th and 14th leave the 9th for 'week'. For 'today' none is left, and audiences
  // without a last day take the earliest from the 6th on, again the 9th.
  const lastDay = audience === 'today' ? runDate : audience === 'week' ? draft.weekEnd : null;
  return pending
    .filter(({ scheduled_date: day }) => day && day >= runDate && (!lastDay || day <= lastDay))
    .sort((a, b) => compareTexts(a.scheduled_date!, b.scheduled_date!))[0];
}

/** The text about a client's visit, in the business's own wording if it has one. */
export function legacyText(draft: Draft, id: JobTextId, client: ComposerClient): string {
  const { savedTexts, businessName } = draft;
  // May be undefined. The text is still written then, with an empty service, date and time.
  const job = serverJobFor(draft, client.id, JOB_TEXTS[id]);
  const name = client.name ?? '';
  const service = job?.service_type ?? '';
  if (id === 'dayBeforeText') return renderSavedDayBeforeText(name, service, draft.tomorrow, savedTexts);
  const [date, time] = [job?.scheduled_date ?? '', (job && draft.etas[job.id]) ?? ''];
  return renderSavedBookingText(
    id === 'bookingRescheduleText',
    name,
    businessName,
    service,
    date,
    time,
    savedTexts,
  );
}

export const standardBody = (id: ComposerTemplateId): string => (isSavable(id) ? t(`phase6.copy.${id}`) : '');

/** The text that a chosen template puts into the message field. */
export function bodyFor(draft: Draft, id: ComposerTemplateId): string {
  // The field can show only one wording, so the first reachable client stands as the example. With
  // nobody reachable, it stays empty.
  if (isJobText(id)) return draft.reachable[0] ? legacyText(draft, id, draft.reachable[0]) : '';
  // A prepared "on my way" text goes before the business's saved wording.
  if (id === 'onWay' && draft.options.onWayText) return draft.options.onWayText;
  // Saved wording is kept per channel, for instance under "composer_text_late". An empty saved
  // text falls through to the standard one because of `||`.
  return (isSavable(id) && draft.savedTexts[`composer_${draft.channel}_${id}`]) || standardBody(id);
}
