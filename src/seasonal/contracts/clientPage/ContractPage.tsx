/*
 * Shows a shared contract to the client, with a name field and an accept button while it is open.
 * `useContractPage` loads the contract and carries out both actions; this component keeps only the
 * typed name. After an action the hook reloads, and the new `page` decides which banner, buttons
 * and footer appear.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { BusinessLogo } from '@/app/site/BusinessLogo';
import { LinkNotFound } from '@/app/site/LinkNotFound';
import { StatusBanner } from '@/app/site/StatusBanner';
import { Button } from '@/app/ui/Button';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { MOST_NAME_LETTERS } from '../../../../supabase/functions/_shared/contracts/pageWire';
import { ContractPaper, paperStyles } from '../ui/ContractPaper';
import { signatureText, bannerOf } from './banner';
import { useContractPage } from './useContractPage';

/** Where a client reads and accepts a contract, and can cancel it for some days. The query's `t` is the share token. */
export function ContractPage({ query }: { query: URLSearchParams }) {
  // A link without `t` is looked up as an empty token.
  const { page, hasFailed, problem, isBusy, accept, cancel, reload } = useContractPage(
    query.get('t')?.trim() ?? '',
  );
  // Stays above the early returns, because React needs the same hooks in the same order on each
  // render.
  const [name, setName] = useState('');

  // A failure fills the screen only while there is no page. With a contract on screen, it stays
  // readable when a later reload fails.
  if (page === undefined)
    return hasFailed ? <LoadFailed message={t('clientPage.loadFailed')} onRetry={reload} /> : <Loading />;
  if (page === null) return <LinkNotFound />;

  async function askAndCancel(): Promise<void> {
    const isSure = await confirmDialog({
      title: t('contractPage.cancelTitle'),
      message: t('contractPage.cancelBody'),
      confirmText: t('contractPage.cancelConfirm'),
      cancelText: t('contractPage.keep'),
      destructive: true,
    });
    if (isSure) await cancel();
  }

  // The cancel button depends on `canCancelUntil` and not on the standing: after the business
  // gives notice, the client may still have days left to cancel.
  const { document, pdf, canCancelUntil, logo, seller } = page;
  // Used twice, in the banner and in the footer. The footer prefers the signature if the contract
  // was signed and has since been cancelled or ended. For a signed one the banner's text already
  // contains it, and one withdrawn unsigned has none, so both show the banner's text.
  const standing = bannerOf(page);
  return (
    <DialogProvider>
      <StatusBanner standing={standing} />
      {page.standing !== 'open' ? <InlineError message={problem} /> : null}
      {canCancelUntil ? (
        <Button variant="quiet" label={t('common.cancel')} busy={isBusy} onPress={askAndCancel} />
      ) : null}
      {pdf ? <Button label={t('contractPage.openPdf')} onPress={() => sitePage.goTo(pdf.url)} /> : null}
      <ContractPaper
        logo={<BusinessLogo uri={logo} name={seller} />}
        rendered={document}
        pdfName={pdf?.name ?? null}
        footer={
          page.standing === 'open' ? (
            <>
              <Field
                label={t('contractPage.fullName')}
                autoComplete="name"
                autoCapitalize="words"
                maxLength={MOST_NAME_LETTERS}
                value={name}
                onChangeText={setName}
              />
              <InlineError message={problem} />
              <Button
                label={t('clientPage.accept')}
                disabled={!name.trim()}
                busy={isBusy}
                onPress={() => accept(name)}
              />
            </>
          ) : (
            // Also shown here: after a tap on "Accept", the banner is far up the page.
            <Text style={paperStyles.boldBody}>
              {(page.standing !== 'signed' && signatureText(page)) || standing.text}
            </Text>
          )
        }
      />
      <Button variant="quiet" label={t('contractPage.print')} onPress={() => sitePage.print()} />
    </DialogProvider>
  );
}
