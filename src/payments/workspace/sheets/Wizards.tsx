import { toastBookedFor } from '@/booking/confirm/ending';
import { QuickAddModal } from '@/booking/QuickAddModal';
import { BulkReviewModal } from '@/closure/review/BulkReviewModal';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import type { VisitMatch } from '@/invoicing/wizard/modal/types';
import { useRebook } from '../../rebook';
import { NewInvoiceClientPicker } from '../newInvoice/NewInvoiceClientPicker';
import type { NewInvoiceFlow } from '../newInvoice/useNewInvoiceFlow';
import type { Workspace } from '../useWorkspace';

/**
 * The wizards for invoices and bookings. The list reloads whenever an invoice wizard closes, as even a failed send or
 * charge may have saved the invoice.
 */
export function Wizards({ workspace }: { workspace: Workspace }) {
  const { sheet, closeSheet, newInvoice, extraWork, reload } = workspace;
  const { rebookFor, handleRebook, closeRebook } = useRebook();
  const profile = workspace.history.userProfile;
  const ofRow = sheet?.name === 'invoice' ? sheet : null;
  const invoicing = { onRebook: handleRebook, onNavigateToClient: workspace.openClient };
  const booking = { country: profile?.country || undefined, timezone: profile?.tzid || undefined };

  const andReload = (close: () => void) => () => {
    close();
    void reload();
  };

  return (
    <>
      <InvoiceWizardModal
        {...invoicing}
        visible={!!ofRow}
        job={ofRow?.job ?? null}
        mode={ofRow?.mode}
        onClose={andReload(() => closeSheet('invoice'))}
      />
      <NewInvoiceClientPicker
        visible={newInvoice.pickerVisible}
        matching={newInvoice.matching}
        onClientChosen={newInvoice.onClientChosen}
        onClose={newInvoice.closePicker}
      />
      <InvoiceWizardModal
        {...invoicing}
        visible={newInvoice.wizardVisible}
        job={newInvoice.syntheticJob}
        mode={newInvoice.candidateSelected ? 'send' : 'new'}
        visitMatch={visitMatchOf(newInvoice)}
        onClose={() => {
          newInvoice.closeWizard();
          newInvoice.onCreated();
        }}
      />
      <QuickAddModal
        {...booking}
        visible={!!extraWork.extraWorkTarget}
        initialClient={extraWork.extraWorkTarget?.client}
        initialPropertyId={extraWork.extraWorkTarget?.propertyId}
        extraForInvoice={extraWork.extraWorkTarget?.invoice}
        onSuccess={extraWork.onExtraWorkBooked}
        onClose={extraWork.closeExtraWork}
      />
      <QuickAddModal
        {...booking}
        visible={!!rebookFor}
        initialClient={rebookFor?.client}
        initialPropertyId={rebookFor?.propertyId}
        initialLines={rebookFor?.lines}
        initialMinutes={rebookFor?.minutes}
        onJobBooked={toastBookedFor}
        onSuccess={andReload(closeRebook)}
        onClose={closeRebook}
      />
      <BulkReviewModal
        visible={sheet?.name === 'bulkReview'}
        navigation={workspace.navigation}
        onRefresh={reload}
        onClose={andReload(() => closeSheet('bulkReview'))}
      />
    </>
  );
}

function visitMatchOf(flow: NewInvoiceFlow): VisitMatch | null {
  const { online, candidate: visit, candidateSelected: selected, leavesVisits } = flow;
  const { useCandidate: onUse, dismissCandidate: onDismiss } = flow;
  return online && visit ? { visit, selected, leavesVisits, onUse, onDismiss } : null;
}
