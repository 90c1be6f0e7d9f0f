import { useEffect, useEffectEvent } from 'react';
import { toastError } from '@/core/dialogs';
import { dayAndMonth } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { bookingOf } from './tabs/cards';
import type { ClientPage } from './useClientPage';

/** Opens the booking wizard for the accepted quote that another screen has passed. */
export function useOpenQuoteBooking(
  { details, actions, bookings, navigation }: ClientPage,
  quoteId?: string,
): void {
  // Before everything is read, the quote could wrongly seem missing, or not booked yet.
  const isKnown = !details.loading && !details.refreshing && !details.error && !details.isIncomplete;

  const schedule = useEffectEvent((id: string) => {
    navigation.setParams({ scheduleQuoteId: undefined });
    const quote = details.quotes.find((each) => each.id === id && each.accepted_at);
    if (!quote) return toastError(t('client.quoteNeedsReview'));
    const booking = bookingOf(quote, bookings);
    if (booking) toastError(t('quickAdd.quoteAlreadyBooked', { date: dayAndMonth(booking.scheduledDate) }));
    else void actions.openQuoteForSchedule(quote);
  });

  useEffect(() => {
    if (quoteId && isKnown) schedule(quoteId);
  }, [quoteId, isKnown]);
}
