import { firstNameOf } from '@/i18n/names';
import { messageWeekday } from '../../../supabase/functions/_shared/templates/dates';
import { renderMessageTemplate } from '../templates/render';
import { CLIENT_TEXT_LOCALE } from '../templates/words';

// Texts about one visit, in the business's own wording where `templates` has one.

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

/** `date` and `time` go into the text as they are given. */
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
  const vars = { client_first_name: firstNameOf(name), service, business_name: businessName, date, time };
  return renderMessageTemplate(type, vars, templates, CLIENT_TEXT_LOCALE);
}
