/*
 * Holds which sheet is open over the client list and decides how an import starts. The add sheet
 * and the form close when the screen loses focus. A route parameter can also ask for the import:
 * it is cleared and followed after a short delay, and only if the screen is still in front.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import type { ScreenProps } from '@/app/navigation/routes';
import { toast } from '@/core/dialogs';
import { isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import type { SavedClient } from '../types';

/** iOS drops a modal that opens before the screen has slid in. */
const OPENING_MS = 400;

/**
 * For the form, null means closed and an empty object means open for a new client.
 */
interface FormRequest {
  clientToEdit?: SavedClient;
  autoOpenImport?: boolean;
}

function openImportPage(surface: string): void {
  const url = `${buildSettings.siteUrl()}/import`;
  logger.logEvent('import_link_tapped', { surface });
  // If the page can't be opened, the toast gives its address instead.
  links.open(url).catch(() => toast(t('clients.openOnWebBody', { url })));
}

/** The sheets over the client list. The route's `openImport` opens the import, once. */
export function useClientOverlays({ navigation, route }: ScreenProps<'Clients'>) {
  const [isAddSheetOpen, setIsAddSheetOpen] = useState(false);
  const [form, setForm] = useState<FormRequest | null>(null);
  const [isImportOpen, setIsImportOpen] = useState(false);
  const [isFrequencyOpen, setIsFrequencyOpen] = useState(false);

  useFocusEffect(
    useCallback(
      () => () => {
        // This is the inner function, the cleanup, so it runs on leaving the screen and not on
        // entering it.
        setIsAddSheetOpen(false);
        setForm(null);
      },
      [],
    ),
  );

  /** The owner imports here, office staff on a page of the web site. */
  function startImport(surface: string): void {
    if (!isOwner()) return openImportPage(surface);
    logger.logEvent('import_native_opened', { surface });
    setIsImportOpen(true);
  }

  const askedFrom = route.params?.openImport;
  // An effect event sees the latest `navigation` without being a dependency, so a render during
  // the delay doesn't restart the timer.
  const followParam = useEffectEvent((surface: string) => {
    // Cleared even if the screen has lost focus, so the request isn't followed on a later visit.
    // It also lets the same surface ask again, since `askedFrom` has to change for the effect to
    // run.
    navigation.setParams({ openImport: undefined });
    if (navigation.isFocused()) startImport(surface);
  });
  useEffect(() => {
    if (!askedFrom) return;
    const timer = setTimeout(() => followParam(askedFrom), OPENING_MS);
    return () => clearTimeout(timer);
  }, [askedFrom]);

  return {
    isAddSheetOpen,
    setIsAddSheetOpen,
    form,
    setForm,
    isImportOpen,
    startImport,
    closeImport: () => setIsImportOpen(false),
    isFrequencyOpen,
    setIsFrequencyOpen,
  };
}

export type ClientOverlays = ReturnType<typeof useClientOverlays>;
