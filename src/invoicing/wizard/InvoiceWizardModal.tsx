import { useEffect, useState } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { t } from '@/i18n/messages';
import { warmMessageTemplates } from '@/messaging/templates/store';
import { StripeEmbeddedOnboarding } from '../cardSetup/StripeEmbeddedOnboarding';
import { InvoiceWizardFrame } from './modal/InvoiceWizardFrame';
import { InvoiceWizardContent } from './modal/InvoiceWizardContent';
import type { InvoiceWizardProps } from './modal/types';
import { useInvoiceWizard } from './modal/useInvoiceWizard';

/** The sheet in which an invoice or a quote is written, reviewed, and sent or charged. */
export function InvoiceWizardModal(props: InvoiceWizardProps) {
  const { visible, isQuote = false } = props;
  useEffect(() => warmMessageTemplates(), []);
  const [last, setLast] = useState({ visible: false, isQuote, count: 0 });
  if (last.visible !== visible || last.isQuote !== isQuote) {
    setLast({ visible, isQuote, count: last.count + (visible ? 1 : 0) });
  }
  // New state each time that the wizard opens. It stays mounted once closed, as it is visible while it slides out.
  return last.count ? <Showing key={last.count} {...props} /> : null;
}

function Showing(props: InvoiceWizardProps) {
  const wizard = useInvoiceWizard(props);
  const { cardSetup } = wizard;
  return (
    <>
      <PageSheet
        isFullScreen
        ownHeader
        reachesEdge
        visible={props.visible && !cardSetup.isUnderWay}
        title={t(wizard.isQuote ? 'term.quote' : 'term.invoice')}
        onClose={wizard.requestClose}
        onDismiss={cardSetup.onWizardGone}
      >
        <InvoiceWizardFrame wizard={wizard}>
          <InvoiceWizardContent wizard={wizard} />
        </InvoiceWizardFrame>
      </PageSheet>
      <StripeEmbeddedOnboarding {...cardSetup.sheet} />
    </>
  );
}
