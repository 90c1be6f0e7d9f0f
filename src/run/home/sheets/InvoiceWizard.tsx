import { useEffect, useRef } from 'react';
import { getBusinessToday } from '@/core/businessDay';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { t } from '@/i18n/messages';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import type { RebookRequest } from '@/payments/rebook';
import type { Home } from '../screen/useHome';
import type { HomeJob } from '../types';
import { announceUpNext } from '../upNext/notice';

interface Props {
  home: Home;
  onRebook: (request: RebookRequest) => void;
}

export function InvoiceWizard({ home: { scope, completion, guide }, onRebook }: Props) {
  const { invoiceFlow, data, navigation, toasts } = scope;
  const { jobForModal: job } = invoiceFlow;
  const watch = useUpNextWatch(data.rawJobs);
  const invoicedId = useRef<string>(null);

  function close(): void {
    invoiceFlow.close();
    if (!job || job.id === invoicedId.current || job.status !== 'pending') return;
    // The tap on "Invoice" has completed the job, and the job stays completed without an invoice.
    const isCompleted = data.rawJobs.some(({ id, status }) => id === job.id && status === 'completed');
    if (isCompleted) toasts.showToast(t('home.jobComplete'));
  }

  return (
    <InvoiceWizardModal
      visible={invoiceFlow.visible}
      job={job}
      mode={invoiceFlow.modeForModal ?? 'send'}
      onClose={close}
      onChargeSuccess={completion.onChargeSuccess}
      onInvoiceSent={() => {
        if (job) watch(job.id);
        invoicedId.current = job?.id ?? null;
        invoiceFlow.onInvoiceSent();
      }}
      onInvoiceDelivered={() => job && guide.invoiceDelivered(job.id)}
      onRunStopped={() => void data.fetchRemoteData()}
      onRebook={onRebook}
      onNavigateToClient={(clientId) => navigation.navigate('ClientDetails', { clientId })}
    />
  );
}

const WATCH_MS = 30_000;

/** Sending the invoice of an open job can complete the job. Once a load shows that, announces the next job. */
function useUpNextWatch(jobs: HomeJob[]) {
  const watched = useRef<{ id: string; since: number }>(null);
  const getJobs = useStableCallback(() => jobs);

  useEffect(() => {
    if (!watched.current) return;
    const { id, since } = watched.current;
    const status = jobs.find((job) => job.id === id)?.status ?? 'pending';
    if (status !== 'pending' || Date.now() - since > WATCH_MS) watched.current = null;
    if (status !== 'completed') return;
    void announceUpNext({ getJobs, completedJobIds: [id], today: getBusinessToday(), screen: 'Home' });
  }, [jobs, getJobs]);

  return (id: string) => {
    if (jobs.some((job) => job.id === id && job.status === 'pending'))
      watched.current = { id, since: Date.now() };
  };
}
