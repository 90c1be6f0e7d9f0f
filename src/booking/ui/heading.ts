import { t } from '@/i18n/messages';
import { hasCrew, shownQuoteStage, siteVisitOf } from '../derived';
import { stepNumber } from '../stepOrder';
import type { QuoteStage, Wizard } from '../types';

export function wizardTitle(w: Wizard): string {
  if (w.props.jobToReschedule) return t('quickAdd.rescheduleJob');
  if (w.props.extraForInvoice) return t('quickAdd.addMoreWork');
  if (w.props.seasonalMode) return t('seasonals.newSeasonal');
  if (siteVisitOf(w)) return t('siteVisit.headerTitle');
  return t(w.store.get().isQuote ? 'quickAdd.newQuote' : 'quickAdd.newJob');
}

type ByStage = Partial<Record<QuoteStage, number>>;

const SEASON_PERCENT: ByStage = { delivery: 90, processing: 95, done: 100 };
const QUOTE_PERCENT: ByStage = { visit_choice: 50, delivery: 66, processing: 90, done: 100, visit_done: 100 };

export function progressPercent(w: Wizard): number {
  const { step, isQuote, siteVisit } = w.store.get();
  const stage = shownQuoteStage(w);
  const shareUpTo = (last: typeof step) => stepNumber(step, hasCrew(w)) / stepNumber(last, hasCrew(w));

  if (w.props.seasonalMode) return (stage && SEASON_PERCENT[stage]) ?? shareUpTo('review') * 85;
  if (!isQuote || (siteVisit && !stage)) return shareUpTo('time') * 100;
  return (stage && QUOTE_PERCENT[stage]) ?? Math.min(shareUpTo('frequency') * 66, 100);
}
