import { useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { logger } from '@/core/logging/logger';
import { findCardKit } from '@/platform/cardKit';
import type { BrowserFlow } from './accountData';
import type { UnavailableReason } from './loadConnect';
import { setUpInBrowser } from './setUpInBrowser';

/** "exit": the user left the processor's form. "dismissed": they closed our sheet around it. */
export type CloseReason = 'exit' | 'dismissed';

/**
 * Sets up or links the business's card account. The screen draws `StripeEmbeddedOnboarding` with these handlers.
 * `onDone` runs when the account may have changed: read the profile again to learn how far the owner got.
 */
export function useStripeOnboarding(onDone: () => void) {
  const [embeddedVisible, setEmbeddedVisible] = useState(false);
  const [loading, whileLoading] = useBusy();
  // Calls the latest `onDone`, as the browser may stay open for minutes.
  const done = useStableCallback(onDone);

  function goOnInBrowser(flow: BrowserFlow): void {
    setEmbeddedVisible(false);
    void whileLoading(async () => {
      if (await setUpInBrowser(flow)) done();
    });
  }

  function embeddedUnavailable(reason: UnavailableReason): void {
    logger.logEvent('stripe_embedded_fallback', { reason });
    goOnInBrowser('account_links');
  }

  return {
    loading,
    embeddedVisible,
    startEmbeddedFlow: () => {
      if (loading) return;
      logger.logEvent('stripe_connect_start', { flow: 'embedded' });
      // Without the form, as on the web, `embeddedUnavailable` opens a browser window. Some browsers allow that only
      // during the tap, so await nothing before opening it.
      if (findCardKit()) setEmbeddedVisible(true);
      else embeddedUnavailable('sdk_missing');
    },
    startAccountLinksFlow: () => goOnInBrowser('account_links'),
    startOAuthFlow: () => goOnInBrowser('oauth'),
    closeEmbedded: (reason: CloseReason) => {
      setEmbeddedVisible(false);
      const event = reason === 'exit' ? 'stripe_connect_redirect_success' : 'stripe_connect_dismiss';
      logger.logEvent(event, { flow: 'embedded' });
      done();
    },
    embeddedUnavailable,
    linkExistingFromEmbedded: () => goOnInBrowser('oauth'),
  };
}
