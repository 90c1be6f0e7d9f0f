import { useRef } from 'react';
import { toastBookedFor } from '@/booking/confirm/ending';
import { QuickAddModal } from '@/booking/QuickAddModal';
import type { BookingClient } from '@/booking/types';
import { AddClientModal } from '@/clients/form/AddClientModal';
import type { useRebook } from '@/payments/rebook';
import type { Home } from '../screen/useHome';

interface Props {
  home: Home;
  rebook: ReturnType<typeof useRebook>;
}

/**
 * The client form, and three booking wizards: for new or moved work, for the same work again, and for more work on an
 * invoice.
 */
export function BookingSheets({ home, rebook: { rebookFor, closeRebook } }: Props) {
  const { scope, openings, guide, invoices } = home;
  const { data, modals } = scope;
  const bookedDay = useRef<string>(null);
  const onSkipGuide = guide.guiding ? guide.skip : undefined;
  const business = {
    country: data.userProfile?.country || undefined,
    timezone: data.userProfile?.tzid || undefined,
  };

  function onClientAdded(client: BookingClient): void {
    if (guide.guiding) guide.clientAdded(client.id);
    home.clients.clientWasAdded();
    openings.bookForNewClient(client);
  }

  function onJobBooked(day: string, jobId?: string): void {
    const shown = home.viewed.show(day);
    // If the guide led to the booking, the guide's card says that the job is booked, so no toast is shown.
    if (guide.guiding) guide.booked(day, jobId);
    else bookedDay.current = shown;
  }

  function onBooked(): void {
    const day = bookedDay.current;
    bookedDay.current = null;
    openings.closeBooking();
    void data.fetchRemoteData();
    if (day) toastBookedFor(day);
  }

  return (
    <>
      <AddClientModal
        isVisible={openings.isAddingClient}
        onClose={openings.closeAddClient}
        onClientAdded={onClientAdded}
        onSkipGuide={onSkipGuide}
      />
      <QuickAddModal
        {...business}
        visible={modals.quickAddVisible}
        jobToReschedule={modals.jobToReschedule ?? undefined}
        bushData={modals.bushData ?? undefined}
        initialClient={openings.initialClient}
        dayStartTime={data.startTime}
        onSkipGuide={onSkipGuide}
        onBulkImport={guide.offersImport ? () => guide.openClientsImport('quick_add') : undefined}
        onJobBooked={onJobBooked}
        onBushJobSaved={home.sync.noteWasBooked}
        onSuccess={onBooked}
        onClose={openings.closeBooking}
      />
      <QuickAddModal
        {...business}
        visible={!!rebookFor}
        initialClient={rebookFor?.client}
        initialPropertyId={rebookFor?.propertyId}
        initialLines={rebookFor?.lines}
        initialMinutes={rebookFor?.minutes}
        dayStartTime={data.startTime}
        onJobBooked={toastBookedFor}
        onSuccess={() => {
          closeRebook();
          void data.fetchRemoteData();
        }}
        onClose={closeRebook}
      />
      <QuickAddModal
        {...business}
        visible={!!invoices.extraWorkTarget}
        initialClient={invoices.extraWorkTarget?.client}
        initialPropertyId={invoices.extraWorkTarget?.propertyId}
        extraForInvoice={invoices.extraWorkTarget?.invoice}
        onSuccess={invoices.onExtraWorkBooked}
        onClose={invoices.closeExtraWork}
      />
    </>
  );
}
