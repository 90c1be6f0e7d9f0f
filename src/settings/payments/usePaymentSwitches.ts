import { useBusy } from '@/app/ui/useOneAtATime';
import { useSettingsStore } from '../screen/useSettingsStore';
import { toggleCardSwap } from './cardSwap';
import { toggleOnlinePayments } from './onlinePayments';

/** A switch that shows what the backend has stored, and saves by itself. */
export interface PaymentSwitch {
  value: boolean;
  busy: boolean;
  onToggle: (value: boolean) => void;
}

/** A switch is null if it isn't offered. `showBankDetails` opens the view for the bank details. */
export function usePaymentSwitches(showBankDetails: () => void) {
  const { cardSwap, onlinePayments } = useSettingsStore().settings;
  const [isSwapping, whileSwapping] = useBusy();
  const [isSwitching, whileSwitching] = useBusy();
  const switchOf = (value: boolean | null, busy: boolean, onToggle: PaymentSwitch['onToggle']) =>
    value === null ? null : { value, busy, onToggle };
  return {
    cardSwap: switchOf(cardSwap, isSwapping, (on) => void whileSwapping(() => toggleCardSwap(on))),
    onlinePayments: switchOf(
      onlinePayments,
      isSwitching,
      (accept) => void whileSwitching(() => toggleOnlinePayments(accept, showBankDetails)),
    ),
  };
}
