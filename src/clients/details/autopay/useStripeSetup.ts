import { useEffect } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { onAppStateChange } from '@/platform/appState';
import { wasLinkSentRecently } from './linkMarks';
import { sendSetupLink } from './setupLink';

export type StripeSetup = ReturnType<typeof useStripeSetup>;

/** Sends the client's AutoPay setup link, one at a time, and knows whether one is pending. */
export function useStripeSetup(clientId: string) {
  const [sendingLink, whileSending] = useBusy();
  const { data: linkSentRecently = false, reload } = useLoad(() => wasLinkSentRecently(clientId), [clientId]);

  useEffect(() => onAppStateChange((state) => state === 'active' && void reload()), [reload]);

  return {
    sendSetupLink: (...request: Parameters<typeof sendSetupLink>) =>
      whileSending(() => sendSetupLink(...request).then(reload)),
    sendingLink,
    linkSentRecently,
  };
}
