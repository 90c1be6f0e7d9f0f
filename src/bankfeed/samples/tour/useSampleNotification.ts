import { useBanner } from '@/app/ui/useBanner';
import { useBusy } from '@/app/ui/useOneAtATime';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { sendSampleNotification } from '../../sampleNotice';
import type { FeedInvoice } from '../../types';
import { usMoney } from '../usTexts';
import { BANNER_MS, type SampleBanner } from './NoticeBanner';

/** A tap on the notice opens the bank-feed screen with this `focus`. */
export const SAMPLE_FOCUS = 'featured';

const SENT_MS = 4000;

/** Sends a sample notice of a matched payment. If the phone can't show it, the app does. */
export function useSampleNotification() {
  const [isBusy, whileBusy] = useBusy();
  const [isSent, showSent] = useBanner<boolean>();
  const [banner, showBanner] = useBanner<SampleBanner | null>();

  const send = ({ clientName, amountMinor, number }: FeedInvoice) =>
    whileBusy(async () => {
      const words = {
        title: t('bankFeed.notificationTitle', { client: clientName, amount: usMoney(amountMinor) }),
        body: t('bankFeed.notificationBody', { number: number ?? '—' }),
      };
      const delivered = await sendSampleNotification({ ...words, focus: SAMPLE_FOCUS });
      if (delivered === 'in_app') showBanner({ ...words, id: Date.now() }, BANNER_MS);
      logger.logEvent('bank_feed_walkthrough_notification_sent', { delivered });
      showSent(true, SENT_MS);
    });

  function clear(): void {
    showSent(false, 0);
    showBanner(null, 0);
  }
  return { isBusy, isSent: isSent === true, banner, send, clear };
}
