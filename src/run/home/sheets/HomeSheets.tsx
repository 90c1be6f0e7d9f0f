import { ChangeFrequencyFlow } from '@/bulk/frequency/ChangeFrequencyFlow';
import { isOwnerOrOffice } from '@/core/identity';
import { EditJobModal } from '@/jobs/editor/EditJobModal';
import { PhotosSheet } from '@/jobs/photos/PhotosSheet';
import { useRebook } from '@/payments/rebook';
import { TimeOverrideModal } from '@/timer/editor/TimeOverrideModal';
import { InvoiceSheets } from '../money/InvoiceSheets';
import { NavigateSheet } from '../order/NavigateSheet';
import { ReorderSlotsModal } from '../order/ReorderSlotsModal';
import type { Home } from '../screen/useHome';
import { BookingSheets } from './BookingSheets';
import { ClosingSheets } from './ClosingSheets';
import { CrewSheets } from './CrewSheets';
import { InvoiceWizard } from './InvoiceWizard';
import { MoveSheet } from './MoveSheet';
import { NotifySheet } from './NotifySheet';

export function HomeSheets({ home }: { home: Home }) {
  const { scope, order, invoices, completion } = home;
  const { data, modals } = scope;
  const rebook = useRebook();
  return (
    <>
      <NavigateSheet
        visible={!!modals.mapJob}
        onChoose={order.handleOpenMap}
        onClose={() => modals.setMapJob(null)}
      />
      <ReorderSlotsModal
        visible={order.reorderVisible}
        jobs={order.reorderJobs}
        isOffline={data.isOffline}
        canLock={isOwnerOrOffice()}
        retime={order.retimeOrder}
        onConfirm={order.handleManualReorderConfirm}
        onClose={order.closeReorder}
      />
      <InvoiceWizard home={home} onRebook={rebook.handleRebook} />
      <InvoiceSheets
        scope={scope}
        actions={invoices}
        invoiceJob={completion.invoiceJob}
        finishQuote={completion.finishQuote}
        undoVisit={home.undo.undoVisit}
        deleteJobFromRun={home.deleting.deleteJobFromRun}
      />
      {completion.sheets}
      <MoveSheet home={home} />
      <NotifySheet modals={modals} />
      <BookingSheets home={home} rebook={rebook} />
      <JobSheets home={home} />
      {isOwnerOrOffice() ? (
        <ChangeFrequencyFlow
          visible={modals.changeFrequencyVisible}
          onClose={() => modals.setChangeFrequencyVisible(false)}
          onSuccess={() => void data.fetchRemoteData()}
        />
      ) : null}
      <CrewSheets home={home} />
      <ClosingSheets home={home} />
    </>
  );
}

function JobSheets({ home: { scope, viewed, invoices } }: { home: Home }) {
  const { data, modals } = scope;
  const { selectedJobForEdit: edited } = modals;
  const { photosJob, timeReviewJob: timed } = invoices;
  return (
    <>
      <EditJobModal
        visible={modals.editModalVisible}
        job={edited}
        onClose={() => modals.setEditModalVisible(false)}
        onUpdate={data.fetchRemoteData}
        onReschedule={() => edited && modals.openReschedule(edited)}
        onNavigateToDate={viewed.show}
      />
      <PhotosSheet
        visible={!!photosJob}
        job={photosJob}
        onClose={() => {
          invoices.setPhotosJob(null);
          void data.fetchRemoteData();
        }}
      />
      {timed ? (
        <TimeOverrideModal
          visible
          jobId={timed.id}
          jobLabel={`${timed.clientName} — ${timed.service_type}`}
          jobDone={timed.status === 'completed'}
          scheduledDate={timed.scheduled_date}
          initialStartedAt={timed.started_at}
          initialCompletedAt={timed.completed_at}
          onSave={(start, end) => data.overrideJobTime(timed.id, start, end)}
          onClose={() => invoices.setTimeReviewJob(null)}
        />
      ) : null}
    </>
  );
}
