import { useEffect, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';

/** Whether the bank sheet is open. Each new `focus` opens it, and each new `openBank` other than 0. */
export function useBankSheet(focus: string | undefined, openBank: number, onBankOpened: () => void) {
  const [isOpen, setIsOpen] = useState(Boolean(focus || openBank));
  const [seen, setSeen] = useState({ focus, openBank });
  if (focus !== seen.focus || openBank !== seen.openBank) {
    setSeen({ focus, openBank });
    if ((focus && focus !== seen.focus) || (openBank && openBank !== seen.openBank)) setIsOpen(true);
  }

  const reportOpened = useStableCallback(onBankOpened);
  useEffect(() => {
    if (openBank) reportOpened();
  }, [openBank, reportOpened]);

  return { isOpen, open: () => setIsOpen(true), close: () => setIsOpen(false) };
}
