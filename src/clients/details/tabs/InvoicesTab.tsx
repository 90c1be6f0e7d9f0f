import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { isOwedByHand, isToInvoice } from '@/jobs/toInvoice';
import { explainFailedEmail } from '@/run/cards/jobCard/card';
import { WorkCard } from '@/run/cards/WorkCard';
import { type ClientInvoice, isOpenClientInvoice } from '../data/clientInvoices';
import { ClientStats } from '../ClientStats';
import { lifetimeValueOf, outstandingOf } from '../figures';
import { clientInvoiceSearch } from '@/invoicing/focusedInvoice';
import { couldReachNobody } from '@/invoicing/sendChannels';
import { resendExistingInvoice } from '@/invoicing/resend/resendInvoice';
import type { PageProps } from '../useClientPage';
import { Caption } from './Caption';
import { completedJobCard, invoiceCard } from './cards';
import { CardSection } from './CardSection';
import { historyTitle } from './historyTitle';

export function InvoicesTab({ page, client }: PageProps) {
  const { navigation } = page;
  const { rows, loading, failed } = page.details.invoices;
  const { invoiceHistory: fold, sizes } = page.tabs;
  const clientName = client.name ?? '';
  if (loading) return <Loading />;

  // An invoice whose sending was interrupted is shown as a draft. Its jobs still count as not invoiced.
  const toSend = page.details.jobs.filter(isToInvoice).map(({ invoice_id }) => invoice_id);
  const isCutOff = ({ id, status, last_sent_at }: ClientInvoice) =>
    status === 'sent' && !last_sent_at && toSend.includes(id);
  const invoices = rows.map((row) => (isCutOff(row) ? { ...row, status: 'draft' as const } : row));
  const open = invoices.filter(({ status }) => isOpenClientInvoice(status));
  const closed = invoices.filter(({ status }) => !isOpenClientInvoice(status));
  const owed = page.details.jobs.filter(isOwedByHand);

  async function send({ id }: ClientInvoice): Promise<void> {
    try {
      if (await resendExistingInvoice(id)) await page.details.refetch();
    } catch (failure) {
      toastError(humanizeDbError(failure, t('invoices.resendFailed')));
    }
  }

  function cardOf(invoice: ClientInvoice) {
    const isUnsent = couldReachNobody(invoice);
    const search = clientInvoiceSearch(invoice.invoice_number, clientName);
    const show = () =>
      navigation.navigate('JobHistory', {
        clientSearch: search,
        focusInvoiceId: invoice.id,
        focusInvoiceSearch: search,
      });
    return (
      <WorkCard
        key={invoice.id}
        isSpokenInFull
        showLineActionLabel={isUnsent}
        model={invoiceCard(invoice, client)}
        size={sizes.invoices.size}
        onPress={show}
        onPrimary={isUnsent ? () => void send(invoice) : show}
        onEmailFailedPress={() => void explainFailedEmail({ clientName })}
      />
    );
  }

  return (
    <>
      {failed ? (
        <RetryRow message={t('phase5.invoicesLoadFailed')} onRetry={page.details.refetch} />
      ) : (
        <ClientStats
          outstanding={outstandingOf(invoices, owed)}
          ltv={lifetimeValueOf(page.details.jobs)}
          onPressOutstanding={() =>
            navigation.navigate('JobHistory', { clientSearch: clientName, statusFilter: 'invoiced' })
          }
        />
      )}
      <CardSection title={t('phase5.outstanding')} sizing={sizes.invoices}>
        {open.length || owed.length || failed ? null : <Caption text={t('phase5.noOutstanding')} />}
        {open.map(cardOf)}
        {owed.map((job) => (
          <WorkCard
            key={job.id}
            isSpokenInFull
            hideClient
            model={completedJobCard(job, client)}
            size={sizes.invoices.size}
            onPress={() => page.actions.handleStatusPress(job)}
          />
        ))}
      </CardSection>
      <CardSection title={historyTitle(closed.length, !failed)} fold={fold}>
        {fold.isOpen && !closed.length && !failed ? <Caption text={t('client.noHistory')} /> : null}
        {fold.isOpen ? closed.map(cardOf) : null}
      </CardSection>
    </>
  );
}
