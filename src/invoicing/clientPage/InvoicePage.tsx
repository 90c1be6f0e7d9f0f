import { Text } from 'react-native';
import { LinkNotFound } from '@/app/site/LinkNotFound';
import { PortalLink } from '@/app/site/PortalLink';
import { StatusBanner } from '@/app/site/StatusBanner';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { DocumentPaper } from './ui/DocumentPaper';
import { SharedPhotos } from './ui/SharedPhotos';
import { downloadPdf, useInvoicePage } from './useInvoicePage';

const ACTION_KEYS = { accept: 'clientPage.accept', pay: 'clientPage.payNow' } as const;

/** Where a client reads an invoice or a quote, and pays or accepts it. `t` is its share token; `dl=1` also saves the PDF. */
export function InvoicePage({ query }: { query: URLSearchParams }) {
  const token = query.get('t')?.trim() ?? '';
  const { page, hasFailed, problem, isBusy, act, reload } = useInvoicePage(token, query.get('dl') === '1');
  const texts = useTextStyles();

  if (page === undefined)
    return hasFailed ? <LoadFailed message={t('clientPage.loadFailed')} onRetry={reload} /> : <Loading />;
  if (page === null) return <LinkNotFound />;

  const { document, photos, logo } = page;
  return (
    <>
      {document.standing && <StatusBanner standing={document.standing} />}
      <DocumentPaper document={document} logo={logo}>
        <InlineError message={problem || (hasFailed ? t('clientPage.refreshFailed') : '')} />
        {document.action && <Button label={t(ACTION_KEYS[document.action])} busy={isBusy} onPress={act} />}
        {document.kind === 'quote' && !document.action && document.standing && (
          // Also shown here: after a tap on "Accept", the banner is far up the page.
          <Text style={texts.label}>{document.standing.text}</Text>
        )}
      </DocumentPaper>
      {photos.length > 0 && <SharedPhotos photos={photos} />}
      <Button label={t('clientPage.download')} variant="quiet" onPress={() => downloadPdf(page)} />
      {page.hasPortal && <PortalLink />}
    </>
  );
}
