import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId } from '@/core/identity';
import type { PaymentStatus } from '@/core/states';
import { t } from '@/i18n/messages';
import { fetchPaidJob } from '../receiptData';
import type { ListedReceipt } from '../listedReceipts';
import { type Badge, PaymentBadge } from './PaymentBadge';

interface Props {
  /** The sheet is open while `line` is set. */
  line: ListedReceipt | null;
  onOpenInvoice: (invoiceId: string) => void;
  onClose: () => void;
}

/** A payment that was recorded on a job, and what has become of that job since the list was loaded. */
export function PaidWorkSheet({ line, onOpenInvoice, onClose }: Props) {
  const texts = useTextStyles();
  function openInvoice(invoiceId: string): void {
    onClose();
    onOpenInvoice(invoiceId);
  }
  return (
    <Sheet ownCloseButton title={t('phaseB1.receiptJobTitle')} visible={line !== null} onClose={onClose}>
      {line ? (
        <View style={styles.body}>
          <Text style={texts.label}>{line.name}</Text>
          <Text style={texts.heading}>{line.amount}</Text>
          <Text style={texts.hint}>{line.day}</Text>
          <JobNow line={line} onOpenInvoice={openInvoice} />
          <Button variant="quiet" label={t('common.close')} onPress={onClose} />
        </View>
      ) : null}
    </Sheet>
  );
}

const JOB_BADGES: Partial<Record<PaymentStatus, Badge>> = {
  paid: 'paid',
  refund_pending: 'pending',
  refunded: 'refunded',
  disputed: 'disputed',
};

function JobNow({ line, onOpenInvoice }: { line: ListedReceipt } & Pick<Props, 'onOpenInvoice'>) {
  const texts = useTextStyles();
  const { jobId } = line.receipt;
  const businessId = getCachedBusinessId();
  const {
    data: job,
    failure,
    reload,
  } = useLoad(async () => {
    if (!businessId || !jobId) throw new Error('The job is not known');
    return fetchPaidJob(businessId, jobId);
  }, [businessId, jobId]);

  if (!job)
    return failure ? (
      <LoadFailed message={t('phaseB1.receiptJobUnavailable')} onRetry={reload} />
    ) : (
      <Loading />
    );
  const invoiceId = job.invoice_id ?? job.bill_to_invoice_id;
  return (
    <>
      <Text style={texts.body}>{job.service_type || line.subject}</Text>
      <PaymentBadge badge={JOB_BADGES[job.payment_status] ?? 'changed'} />
      {invoiceId ? (
        <Button label={t('invoices.sheet.viewInvoice')} onPress={() => onOpenInvoice(invoiceId)} />
      ) : (
        <Text style={texts.quiet}>{t('phaseB1.noInvoiceForReceipt')}</Text>
      )}
    </>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.sm } });
