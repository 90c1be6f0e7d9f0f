import { Sheet } from '@/app/ui/Sheet';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { useInvoiceSetup } from '@/invoicing/setupGate/useInvoiceSetup';
import { leaveField } from '@/platform/keyboard';
import { useSettingsStore } from '../screen/useSettingsStore';

/** The business's tax registration, which has a panel of its own. The screen must render its `sheet`. */
export function useTaxDetailsSheet() {
  const { store } = useSettingsStore();
  const { ensureReady, cancel, active, content } = useInvoiceSetup();
  const [isBusy, whileBusy] = useBusy();

  const openTaxDetails = () =>
    whileBusy(async () => {
      // A phone's keyboard would stay open, over the button that saves.
      await leaveField();
      if (!(await store.saveAll()) || !(await ensureReady(true))) return;
      store.noteSaved();
      await store.fetchInitialData();
    });

  return {
    openTaxDetails,
    isBusy,
    sheet: (
      <Sheet visible={active} title={t('phase9.taxDetails')} onClose={cancel} keyboardAware legacyLight>
        {content}
      </Sheet>
    ),
  };
}
