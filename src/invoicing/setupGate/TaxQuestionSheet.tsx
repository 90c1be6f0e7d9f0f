import { useLayoutEffect } from 'react';
import { Sheet } from '@/app/ui/Sheet';
import { t } from '@/i18n/messages';
import { OverOtherModals } from '@/platform/layers';
import { registerTaxQuestion } from './beforeOffer';
import { useInvoiceSetup } from './useInvoiceSetup';

/** Shows the tax question wherever `ensureTaxSetup` asks it, over whatever is open. */
export function TaxQuestionSheet() {
  const { ensureReady, cancel, active, content } = useInvoiceSetup();
  useLayoutEffect(() => registerTaxQuestion(() => ensureReady()), [ensureReady]);
  return (
    <OverOtherModals value>
      <Sheet visible={active} label={t('phase9.taxDetails')} onClose={cancel} keyboardAware>
        {content}
      </Sheet>
    </OverOtherModals>
  );
}
