import { clockTime } from '@/i18n/dates';
import type { MessageTemplateMap } from '../../../supabase/functions/_shared/templates/templateTypes';
import { renderSavedBookingText, renderSavedDayBeforeText } from './savedTexts';
import type { MessageKind, NotifyVisit } from './types';

/** The parts of a text that don't come from the visit. */
export interface Wording {
  ownWords: string;
  businessName: string;
  /** The business's own wordings. */
  savedTemplates: MessageTemplateMap;
}

/** "9:30 AM", or "~9:30 AM" for an estimate. Null without a time. */
export function timeLabel({ eta, etaExact }: NotifyVisit): string | null {
  return eta && `${etaExact ? '' : '~'}${clockTime(eta)}`;
}

/** The text about a visit that the user sends from their own phone. */
export function phoneWording(
  visit: NotifyVisit,
  kind: MessageKind,
  { ownWords, businessName, savedTemplates }: Wording,
): string {
  const { name, service, date, eta } = visit;
  if (kind === 'own') return ownWords.trim();
  if (kind === 'dayBefore') return renderSavedDayBeforeText(name, service, date, savedTemplates);
  return renderSavedBookingText(
    kind === 'reschedule',
    name,
    businessName,
    service,
    date,
    eta ?? '',
    savedTemplates,
  );
}
