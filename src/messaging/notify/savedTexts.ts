/*
 * Fills the values of one visit into a message template. Each function builds the values, picks
 * the template's name and leaves the wording to renderMessageTemplate, which also gets the
 * business's saved templates.
 */
import { getCachedCountry } from '@/core/identity';
import { clockTime, localizedDay } from '@/i18n/dates';
import { firstNameOf } from '@/i18n/names';
import { clientDateLocaleTag, messageWeekday } from '../../../supabase/functions/_shared/templates/dates';
import { renderMessageTemplate } from '../templates/render';
import { CLIENT_TEXT_LOCALE } from '../templates/words';

// Texts about one visit, in the business's own wording if `templates` has one.

export function renderSavedDayBeforeText(
  name: string,
  service: string,
  date: string,
  templates: unknown,
): string {
  const vars = {
    client_first_name: firstNameOf(name),
    service,
    day: messageWeekday(date, CLIENT_TEXT_LOCALE),
  };
  return renderMessageTemplate('day_before', vars, templates, CLIENT_TEXT_LOCALE);
}

/** `time` is the visit's start, such as "14:30", or empty. */
export function renderSavedBookingText(
  isReschedule: boolean,
  name: string,
  businessName: string,
  service: string,
  date: string,
  time: string,
  templates: unknown,
): string {
  const type = isReschedule ? 'booking_reschedule' : 'booking_confirmation';
  const locale = clientDateLocaleTag(getCachedCountry()); // in English, like the text
  // An empty date or time stays empty and never reaches its formatter. phoneWording passes an
  // empty time for a visit without an eta.
  const vars = {
    client_first_name: firstNameOf(name),
    service,
    business_name: businessName,
    date: date && localizedDay(date, undefined, locale),
    time: time && clockTime(time, locale),
  };
  // The words are in CLIENT_TEXT_LOCALE, while `locale`, which depends on the country, just shapes
  // the date and the time.
  return renderMessageTemplate(type, vars, templates, CLIENT_TEXT_LOCALE);
}
