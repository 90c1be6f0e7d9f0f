import { logger } from '@/core/logging/logger';
import { currencySymbol, toCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { sumLines } from '@/invoicing/lines/lineItems';
import { slotStartTime } from '@/seasonal/agreedTime';
import { handleConfirm } from '../confirm/handleConfirm';
import { approveSeasonalSeries } from '../day/seasonalSeries';
import { fixedStartTime } from '../derived';
import { editUnlessLocked, goBack, goNext, goTo } from '../moves';
import { StepSeasonalReview } from '../steps/season/StepSeasonalReview';
import { StepSeasonEnd } from '../steps/season/StepSeasonEnd';
import { useWizardState } from '../store';
import type { Wizard } from '../types';

export function SeasonEndScreen({ w }: { w: Wizard }) {
  const { date, frequency, finish, homePos } = useWizardState(w);
  if (!frequency) return null;
  return (
    <StepSeasonEnd
      firstVisit={date}
      frequency={frequency}
      finish={finish}
      setFinish={(day) => w.store.set({ finish: day })}
      homePos={homePos}
      onNext={() => finish && goNext(w)}
      onBack={() => goBack(w)}
    />
  );
}

export function ReviewScreen({ w }: { w: Wizard }) {
  const state = useWizardState(w);
  const { frequency, finish, lines } = state;
  if (!frequency || !finish) return null;
  const slotStart = slotStartTime(state.selectedSlot?.start_min);
  return (
    <StepSeasonalReview
      clientName={state.client?.name || t('term.client')}
      serviceName={state.serviceName}
      scopeLines={lines.map(({ description }) => description.trim()).filter(Boolean)}
      notes={state.notes}
      frequency={frequency}
      firstVisit={state.date}
      firstVisitTime={fixedStartTime(w) ?? (slotStart && `~${slotStart}`)}
      finish={finish}
      visitPriceCents={toCents(sumLines(lines))}
      billingDay={state.billingDay}
      onBillingDayChange={(billingDay) => editUnlessLocked(w, { billingDay })}
      currencySymbol={currencySymbol()}
      seriesNotice={state.seasonalSeriesNotice}
      seriesCheck={state.seasonalSeriesCheck}
      seriesChoice={state.seasonalSeriesChoice}
      onAddSeries={() => w.store.set({ seasonalSeriesChoice: 'add' })}
      onKeepSeries={() => w.props.onClose()}
      onRetrySeries={() => w.store.set({ seasonalSeriesRetries: state.seasonalSeriesRetries + 1 })}
      error={state.stepMessage}
      loading={state.saving}
      onEditFirstVisit={() => goTo(w, 'date')}
      onEditFinish={() => goTo(w, 'seasonEnd')}
      onBack={() => goBack(w)}
      onSend={() => leaveReview(w, 'send')}
      onBookNow={() => leaveReview(w, 'book')}
    />
  );
}

async function leaveReview(w: Wizard, choice: 'send' | 'book'): Promise<void> {
  const isApproved = await approveSeasonalSeries(w);
  // The check takes its time: the owner may have gone back, or tapped the other button too.
  const { step, quoteStage, saving } = w.store.get();
  if (!isApproved || !w.isOpen() || step !== 'review' || quoteStage || saving) return;
  logger.logEvent('seasonal_new_review_choice', { choice });
  if (choice === 'send') return w.store.set({ isQuote: true, quoteStage: 'delivery' });
  w.store.set({ isQuote: false });
  await handleConfirm(w);
}
