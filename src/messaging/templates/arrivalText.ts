import { firstNameOf } from '@/i18n/names';
import { nowIn } from '@/core/clock';
import type {
  MessageTemplateType,
  MessageVars,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import { messageDay } from '../../../supabase/functions/_shared/templates/dates';

export function businessClock(tzid?: string | null, at?: Date): { todayKey: string; nowMinutes: number } {
  const now = nowIn(tzid, at);
  return { todayKey: now.toPlainDate().toString(), nowMinutes: now.hour * 60 + now.minute };
}

interface EtaRequest {
  clientName?: string | null;
  service?: string | null;
  serviceFallback: string;
  address?: string | null;
  /** Today when it is missing. */
  jobDate?: string | null;
  todayKey: string;
  startMinutes?: number | null;
  nowMinutes: number;
  /** When the client can expect us, such as "14:15 - 14:30" or "soon". */
  arrival: string;
  localeTag: string;
}

const ON_THE_WAY_MINUTES = 120;

/** Which text tells a client of their visit: on the way, later today, or booked for another day. */
export function etaMessageRequest(request: EtaRequest): { type: MessageTemplateType; vars: MessageVars } {
  const { jobDate, todayKey, startMinutes, nowMinutes } = request;
  const vars = {
    client_first_name: firstNameOf(request.clientName),
    service: request.service?.trim() || request.serviceFallback,
    address: request.address ?? '',
  };
  if (jobDate && jobDate !== todayKey) {
    return {
      type: 'booking_reminder',
      vars: { ...vars, day: messageDay(jobDate, todayKey, request.localeTag) },
    };
  }
  const isLater = (startMinutes ?? nowMinutes) - nowMinutes > ON_THE_WAY_MINUTES;
  return { type: isLater ? 'eta_later_today' : 'eta_now', vars: { ...vars, time: request.arrival } };
}
