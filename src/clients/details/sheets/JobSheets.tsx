import { openScreen } from '@/app/navigation/ref';
import { t } from '@/i18n/messages';
import { openInvoiceLink } from '@/app/site/invoiceLinks';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import { EditJobModal } from '@/jobs/editor/EditJobModal';
import { PhotosSheet } from '@/jobs/photos/PhotosSheet';
import { InvoiceActionSheet } from '@/payments/actionSheet/InvoiceActionSheet';
import { PaidJobActionSheet } from '@/payments/PaidJobActionSheet';
import { jobLooksStripePaid, revertRefusalText } from '@/payments/paidReverts';
import { TimeOverrideModal } from '@/timer/editor/TimeOverrideModal';
import type { ClientPage } from '../useClientPage';

/** The sheets that open when a visit's card is tapped. */
export function JobSheets({ page }: { page: ClientPage }) {
  const { actions, sheet, close } = page;
  const { refetch } = page.details;
  const { selectedJob, actionSheetJob, paidSheetJob } = actions;
  const viewUrl = actions.getInvoiceViewUrl(paidSheetJob);
  const downloadUrl = actions.getInvoicePdfUrl(paidSheetJob);

  return (
    <>
      <EditJobModal
        visible={actions.editJobVisible}
        job={selectedJob}
        onUpdate={refetch}
        onNavigateToDate={(filterDate) => openScreen('Home', { filterDate })}
        onClose={() => actions.setEditJobVisible(false)}
      />
      <InvoiceWizardModal
        visible={actions.invoiceModalVisible}
        job={selectedJob}
        mode={actions.invoiceMode ?? 'send'}
        onChargeSuccess={refetch}
        onInvoiceSent={refetch}
        onRunStopped={refetch}
        onRebook={page.rebook.handleRebook}
        onNavigateToClient={() => actions.setEditClientVisible(true)}
        onClose={() => actions.setInvoiceModalVisible(false)}
      />
      <InvoiceActionSheet
        visible={!!actionSheetJob}
        job={actionSheetJob}
        onRaiseLimit={() => actions.setEditClientVisible('autopayLimit')}
        onResend={actions.handleResendFromSheet}
        onSent={refetch}
        onAddMoreWork={actions.handleAddMoreWorkFromSheet}
        onAddPhotos={(job) => page.open({ name: 'photos', job })}
        onFollowUp={actions.handleFollowUp}
        onMarkPaid={actions.handleMarkPaidFromSheet}
        onVoidInvoice={actions.handleVoidInvoice}
        onCharge={actions.handleChargeNow}
        onTakePayment={actions.handleTakePaymentFromSheet}
        onClose={() => actions.setActionSheetJob(null)}
      />
      <PaidJobActionSheet
        visible={!!paidSheetJob}
        stripePaid={jobLooksStripePaid(paidSheetJob)}
        viewUrl={viewUrl}
        downloadUrl={downloadUrl}
        onView={() => openInvoiceLink(viewUrl)}
        onDownload={() => openInvoiceLink(downloadUrl)}
        onMarkUnpaid={() => paidSheetJob && void actions.handleMarkUnpaid(paidSheetJob)}
        onExplainStripe={() => actions.setPaymentRevertBanner(revertRefusalText('stripe_paid'))}
        onClose={() => actions.setPaidSheetJob(null)}
      />
      <PhotosSheet
        visible={sheet?.name === 'photos'}
        job={sheet?.name === 'photos' ? sheet.job : null}
        onClose={close('photos')}
      />
      {sheet?.name === 'times' ? (
        <TimeOverrideModal
          visible
          jobId={sheet.job.id}
          scheduledDate={sheet.job.scheduled_date}
          jobLabel={t('autoTime.records')}
          onClose={close('times')}
        />
      ) : null}
    </>
  );
}
