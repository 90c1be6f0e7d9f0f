import { useEffect, useRef, useState } from 'react';
import { noteOpenedLink } from '@/app/site/openedLinks';
import { functionUrl } from '@/app/site/siteData';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { acceptQuote, findInvoicePage, type FoundPage, requestPayPage } from './invoicePageData';

export const downloadPdf = ({ token, backendUrl }: FoundPage): void =>
  sitePage.goTo(`${functionUrl(backendUrl, 'pdf-invoice')}?t=${encodeURIComponent(token)}&dl=1`);

/** `page` is undefined until it is loaded, and null for a link that leads nowhere. */
export function useInvoicePage(token: string, wantsDownload: boolean) {
  const { data: page, failure, reload } = useLoad(() => findInvoicePage(token), [token]);
  const [problem, setProblem] = useState('');
  const [isBusy, whileBusy] = useBusy();
  const isDownloadDue = useRef(wantsDownload);

  useEffect(() => sitePage.onReturn(() => void reload()), [reload]);
  useEffect(() => {
    if (!page) return;
    void noteOpenedLink(page.token);
    sitePage.setTitle(`${page.document.name} · ${page.document.from.name}`);
    if (!isDownloadDue.current) return;
    isDownloadDue.current = false;
    // Without `dl=1`: phones load a kept tab again, and would save the PDF each time.
    sitePage.rename(`/invoice?t=${encodeURIComponent(page.token)}`);
    downloadPdf(page);
  }, [page]);

  async function accept(quote: FoundPage): Promise<void> {
    const answer = await acceptQuote(quote).catch(() => null);
    // Even without an answer, the reloaded quote shows whether it is accepted.
    await reload();
    if (answer?.success) return;
    setProblem(
      t(answer?.code === 'quote_changed' ? 'clientPage.quoteChanged' : 'clientPage.acceptUnconfirmed'),
    );
  }

  async function pay(invoice: FoundPage): Promise<void> {
    const answer = await requestPayPage(invoice).catch(() => null);
    if (answer?.success) return sitePage.goTo(answer.url);
    await reload();
    setProblem(t('clientPage.payFailed'));
  }

  const act = () =>
    whileBusy(async () => {
      setProblem('');
      if (page) await (page.document.action === 'accept' ? accept : pay)(page);
    });

  // The problem is about the button, which a reload may have removed.
  return { page, hasFailed: !!failure, problem: page?.document.action ? problem : '', isBusy, act, reload };
}
