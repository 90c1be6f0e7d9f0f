import { useEffect, useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { longToast } from '@/core/dialogs';
import { getCachedBusinessId, isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { ensureModelConsent } from '@/core/modelConsent';
import { isOfflineFailure } from '@/core/net';
import { t } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { storage } from '@/platform/storage';
import { isEmailAddress } from '../../../supabase/functions/_shared/emailAddress';
import { isReceiptForwardingLive, receiptForwardAddress } from './addresses';
import { fetchForwarding, saveSenders } from './forwardingData';

/** "1" if the card is collapsed, for everybody who uses this phone. */
const COLLAPSED_KEY = 'RECEIPT_FWD_CARD_COLLAPSED';

export function useForwarding(country: string | null) {
  const [routingKey, setRoutingKey] = useState<string | null>(null);
  const [senders, setSenders] = useState<string[]>([]);
  const [isExpanded, setIsExpanded] = useState(true);
  const [typed, setTyped] = useState('');
  const [message, setMessage] = useState('');
  const [isBusy, whileBusy] = useBusy();

  useEffect(() => {
    if (!isReceiptForwardingLive(country)) return;
    let isCurrent = true;
    async function load(): Promise<void> {
      const collapsed = await storage.get(COLLAPSED_KEY).catch(() => null);
      if (isCurrent && collapsed === '1') setIsExpanded(false);
      const businessId = getCachedBusinessId();
      if (!businessId) return;
      const found = await fetchForwarding(businessId);
      if (!isCurrent) return;
      setSenders(found.senders);
      setRoutingKey(found.routingKey);
    }
    load().catch(() => {
      // The card isn't needed: it stays hidden if loading fails.
    });
    return () => void (isCurrent = false);
  }, [country]);

  const address = receiptForwardAddress(country, routingKey);

  function toggle(): void {
    const expanded = !isExpanded;
    setIsExpanded(expanded);
    setMessage('');
    logger.logEvent('receipt_forward_card_toggled', { expanded });
    storage.set(COLLAPSED_KEY, expanded ? '0' : '1').catch(() => {});
  }

  async function copy(): Promise<void> {
    if (!address) return;
    try {
      await copyText(address);
    } catch {
      return; // the address is on screen, and can be typed
    }
    logger.logEvent('receipt_forward_address_copied');
    longToast(t('expenses.receiptAddressCopied'));
    // A mailed photo is read only if the owner allows it, whoever mails it.
    if (isOwner()) await ensureModelConsent('reading');
  }

  function type(text: string): void {
    setTyped(text);
    setMessage('');
  }

  async function changeSenders(change: (stored: string[]) => string[]): Promise<boolean> {
    const businessId = getCachedBusinessId();
    if (!businessId) return false;
    try {
      // The list is saved whole, and another phone may have changed it.
      const next = change((await fetchForwarding(businessId)).senders);
      await saveSenders(businessId, next);
      setSenders(next);
      return true;
    } catch (error) {
      setMessage(isOfflineFailure(error) ? humanizeDbError(error) : t('expenses.senderNotSaved'));
      return false;
    }
  }

  async function addSender(): Promise<void> {
    const sender = typed.trim().toLowerCase();
    if (!isEmailAddress(sender)) {
      setMessage(t('expenses.senderInvalidEmail'));
      return;
    }
    setMessage('');
    if (!senders.includes(sender)) {
      if (!(await changeSenders((stored) => [...new Set([...stored, sender])]))) return;
      logger.logEvent('receipt_forward_sender_added');
    }
    setTyped('');
  }

  async function removeSender(sender: string): Promise<void> {
    if (await changeSenders((stored) => stored.filter((other) => other !== sender))) {
      logger.logEvent('receipt_forward_sender_removed');
    }
  }

  return {
    address,
    senders,
    isExpanded,
    typed,
    message,
    isBusy,
    toggle,
    copy,
    type,
    addSender: () => whileBusy(addSender),
    removeSender: (sender: string) => whileBusy(() => removeSender(sender)),
  };
}
