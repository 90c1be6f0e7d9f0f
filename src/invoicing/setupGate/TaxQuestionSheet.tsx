import { useEffect, useLayoutEffect } from 'react';
import { Sheet } from '@/app/ui/Sheet';
import { t } from '@/i18n/messages';
import { leaveField } from '@/platform/keyboard';
import { OverOtherModals } from '@/platform/layers';
import { registerTaxQuestion } from './beforeOffer';
import { useInvoiceSetup } from './useInvoiceSetup';

/** Shows the tax question wherever `ensureTaxSetup` asks it, over whatever is open. */
export function TaxQuestionSheet() {
  const { ensureReady, cancel, active, content } = useInvoiceSetup();
  useLayoutEffect(() => registerTaxQuestion(() => ensureReady()), [ensureReady]);
  // A phone's keyboard would stay open, over the button that saves.
  useEffect(() => {
    if (active) void leaveField();
  }, [active]);
  return (
    <OverOtherModals value>
      <Sheet visible={active} label={t('phase9.taxDetails')} onClose={cancel} keyboardAware>
        {content}
      </Sheet>
    </OverOtherModals>
  );
}
