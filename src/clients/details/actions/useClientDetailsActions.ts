import { useState } from 'react';
import { type MapChoice, openChosenMap } from '@/app/ui/mapLauncher';
import { handleClientDelete } from '../archiveClient';
import type { ActionScope } from './types';
import { useAutopayActions } from './useAutopayActions';
import { useClientJobActions } from './useClientJobActions';
import { useClientQuoteActions } from './useClientQuoteActions';

/**
 * The client page's actions, and the sheets that they open. This state belongs to one client: the component that calls
 * this hook needs the client's id as its key.
 */
export function useClientDetailsActions(scope: ActionScope) {
  const { clientId, client, navigation } = scope;
  /** Whether the client's form is open, or the field on which it opens. */
  const [editClientVisible, setEditClientVisible] = useState<boolean | 'autopayLimit'>(false);
  const [showMapModal, setShowMapModal] = useState(false);
  const [quickAddVisible, setQuickAddVisible] = useState(false);
  const openBooking = () => setQuickAddVisible(true);

  async function openMapLink(type: MapChoice): Promise<void> {
    if (!client?.address_text) return;
    setShowMapModal(false);
    await openChosenMap({ address: client.address_text, type });
  }

  async function archive(): Promise<void> {
    if ((await handleClientDelete(clientId)) && navigation.isFocused()) navigation.goBack();
  }

  return {
    ...useClientJobActions(scope, openBooking),
    ...useClientQuoteActions(scope, openBooking),
    ...useAutopayActions(scope, () => setEditClientVisible(true)),
    editClientVisible,
    setEditClientVisible,
    showMapModal,
    setShowMapModal,
    /** Whether the booking wizard is open. It books `quoteForSchedule` or `extraForInvoice` if set, else a new job. */
    quickAddVisible,
    setQuickAddVisible,
    openMapLink,
    handleClientDelete: archive,
  };
}
