import { useMemo } from 'react';
import { QuickAddModal } from '@/booking/QuickAddModal';
import { SeasonalSheet } from '@/seasonal/screen/ui/SeasonalSheet';
import { clientBookingAllowed } from '../data/clientJobs';
import type { ClientPage } from '../useClientPage';

/** The booking wizard in each of the page's modes, and the sheet of a seasonal agreement. */
export function BookingSheets({ page }: { page: ClientPage }) {
  const { actions, seasonals, sheet, close, reloadAll } = page;
  const { client, userProfile, authority } = page.details;
  const { rebookFor, closeRebook } = page.rebook;
  const mayBook = clientBookingAllowed(client);
  const bookingClient = useMemo(
    () => (client ? { ...client, name: client.name || 'Client' } : undefined),
    [client],
  );
  const agreement =
    seasonals.agreements.find(({ key }) => sheet?.name === 'agreement' && key === sheet.key) ?? null;

  const wizard = (isAsked: boolean, hide: () => void) => ({
    visible: mayBook && isAsked,
    country: userProfile?.country ?? undefined,
    timezone: userProfile?.tzid ?? undefined,
    onClose: hide,
    onSuccess() {
      hide();
      void reloadAll();
    },
  });

  function closeBooking(): void {
    actions.setQuickAddVisible(false);
    actions.setQuoteForSchedule(null);
    actions.setExtraForInvoice(null);
  }

  return (
    <>
      <QuickAddModal
        {...wizard(actions.quickAddVisible, closeBooking)}
        initialClient={bookingClient}
        initialPropertyId={actions.extraForInvoice?.property_id}
        initialQuote={actions.quoteForSchedule ?? undefined}
        extraForInvoice={actions.extraForInvoice ?? undefined}
      />
      <QuickAddModal
        {...wizard(sheet?.name === 'newSeason', close('newSeason'))}
        initialClient={bookingClient}
        seasonalMode
      />
      <QuickAddModal
        {...wizard(!!rebookFor, closeRebook)}
        initialClient={rebookFor?.client}
        initialPropertyId={rebookFor?.propertyId}
        initialLines={rebookFor?.lines}
        initialMinutes={rebookFor?.minutes}
      />
      <SeasonalSheet
        visible={!!agreement}
        agreement={agreement}
        onChanged={reloadAll}
        onBookFirstVisit={page.bookFirstVisit}
        onPauseAutoPay={() => actions.handleTogglePause(authority.isPaused)}
        onClose={() => {
          close('agreement')();
          // The sheet may have changed contracts, but doesn't update them on the page.
          void page.contracts.refresh();
        }}
      />
    </>
  );
}
