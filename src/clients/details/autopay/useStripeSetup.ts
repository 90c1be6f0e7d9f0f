import { useScreenLoad } from '@/app/useScreenLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { wasLinkSentRecently } from './linkMarks';
import { sendSetupLink } from './setupLink';

export type StripeSetup = ReturnType<typeof useStripeSetup>;

/** Sends the client's AutoPay setup link, one at a time, and knows whether one is pending. */
export function useStripeSetup(clientId: string) {
  const [sendingLink, whileSending] = useBusy();
  const { data: linkSentRecently = false, reload } = useScreenLoad(
    () => wasLinkSentRecently(clientId),
    [clientId],
  );

  return {
    sendSetupLink: (...request: Parameters<typeof sendSetupLink>) =>
      whileSending(() => sendSetupLink(...request).then(reload)),
    sendingLink,
    linkSentRecently,
  };
}
