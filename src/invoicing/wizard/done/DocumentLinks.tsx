/*
 * Renders up to three link buttons for a finished document: open it, download its PDF, and copy
 * its link. The two addresses behind them are worked out from the props on each render, and a
 * button without an address is left out. Failures go to the parent as translated text through
 * onError, while a successful copy shows on the copy button itself.
 */
import { StyleSheet, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { useBanner } from '@/app/ui/useBanner';
import { t, type TextKey } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { getInvoiceDownloadUrl } from '@/app/site/invoiceLinks';

interface Props {
  noun: string;
  viewUrl?: string | null;
  pdfUrl?: string | null;
  isDraft: boolean;
  onError: (text: string) => void;
}

/**
 * How long the copy button keeps its tick and "copied" label, in milliseconds.
 */
const COPIED_MS = 3000;

export function DocumentLinks({ noun, viewUrl, pdfUrl, isDraft, onError }: Props) {
  const [isCopied, showCopied] = useBanner<true>();
  // A draft that has a PDF links to the PDF even if viewUrl is set. Opening and copying share this
  // address.
  const link = (isDraft && pdfUrl) || viewUrl;
  const download = pdfUrl || getInvoiceDownloadUrl({ short_view_url: viewUrl });

  // The rejection is handled here, so the press handlers need not wait for the promise.
  const open = (url: string, failure: TextKey) => links.open(url).catch(() => onError(t(failure)));
  const copy = (url: string) =>
    copyText(url).then(
      () => showCopied(true, COPIED_MS),
      () => onError(t('invoiceWizard.couldNotCopyLink')),
    );

  return (
    <View style={styles.links}>
      {link ? (
        <LinkButton
          icon="globe-outline"
          label={t('invoiceWizard.viewDoc', { noun })}
          onPress={() => open(link, 'invoiceWizard.couldNotOpenInvoiceLink')}
        />
      ) : null}
      {download ? (
        <LinkButton
          icon="download-outline"
          label={t('invoiceWizard.downloadPdf')}
          onPress={() => open(download, 'invoiceWizard.couldNotOpenPdfLink')}
        />
      ) : null}
      {link ? (
        <LinkButton
          icon={isCopied ? 'checkmark' : 'copy-outline'}
          label={isCopied ? t('invoiceWizard.linkCopied') : t('invoiceWizard.copyDocLink', { noun })}
          onPress={() => copy(link)}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ links: { alignItems: 'center' } });
