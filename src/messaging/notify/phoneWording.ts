import { clockTime } from '@/i18n/dates';
import type { MessageTemplateMap } from '../../../supabase/functions/_shared/templates/templateTypes';
import { renderSavedBookingText, renderSavedDayBeforeText } from './savedTexts';
import type { MessageKind, NotifyVisit } from './types';

/** What a text needs beyond its visit. */
export interface Wording {
  ownWords: string;
  businessName: string;
  /** The texts that the business has worded itself. */
  savedTemplates: MessageTemplateMap;
}

/** "9:30 AM", or "~9:30 AM" for an estimate. Null without a time. */
export function timeLabel({ eta, etaExact }: NotifyVisit): string | null {
  return eta && `${etaExact ? '' : '~'}${clockTime(eta)}`;
}

/** The text about a visit that goes from the user's own phone. */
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
