import { briefDay, mediumDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import type { SetAsideConfig, TaxDueRow } from '../setAside';

const isBritish = ({ kind }: TaxDueRow): boolean => kind === 'uk_jan' || kind === 'uk_jul';

/** In Britain the published day, even on a weekend: one can still pay by card then. */
export const shownDay = (row: TaxDueRow): string => (isBritish(row) ? row.nominalDue : row.due);

export const longDay = (day: string, { country }: SetAsideConfig): string =>
  mediumDay(day, getDateLocale(country));

/** "28 Feb", or "Feb 28" as the country writes it */
export const shortDay = (day: string, { country }: SetAsideConfig): string =>
  briefDay(day, getDateLocale(country));

/** Says how a weekend or holiday moves the date. Empty if none does. */
export function movedDateNote(row: TaxDueRow, cfg: SetAsideConfig): string {
  if (row.due === row.nominalDue) return '';
  return t(isBritish(row) ? 'setAside.dueUkShifted' : 'setAside.dueShiftedLater', {
    nominal: longDay(row.nominalDue, cfg),
    date: longDay(row.due, cfg),
  });
}
