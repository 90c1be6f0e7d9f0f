import { useEffect, useEffectEvent, useState } from 'react';
import { Keyboard } from 'react-native';
import { fetchBusiness } from '@/core/business';
import type { Row } from '@/core/database';
import { toast } from '@/core/dialogs';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { getRegion } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { allowsTaxFree } from '@/i18n/tax';
import { links } from '@/platform/links';
import type { Place } from '@/platform/map/types';
import type { SavedClient } from '../types';
import { type ContactImport, importContact } from './contactImport';
import { isLikelyEmail } from './contactText';
import { readKeptFeeDefault } from './formData';
import { type OpenedClientForm, useOpening, useOpeningState } from './useOpening';
import { type ClientValues, type NotedClient, valuesOfClient, valuesOfNewClient } from './values';

const SLOW_SAVE_MS = 15_000;

export interface ClientFormOptions {
  isVisible: boolean;
  /** A whole row: the form offers some fields only if the row has their columns. */
  clientToEdit?: SavedClient | null;
  /** Opens the contact picker by itself, for a new client. */
  autoOpenImport?: boolean;
  initialNote?: NotedClient | null;
}

export type ClientForm = ReturnType<typeof useAddClientForm>;
type Change = (values: Partial<ClientValues>) => void;

export function useAddClientForm({
  isVisible,
  clientToEdit,
  autoOpenImport,
  initialNote,
}: ClientFormOptions) {
  const opening = useOpening(isVisible, clientToEdit);
  const isEdit = !!opening.client;
  // The user's entries are kept apart, so that a late default can't undo them.
  const [filled, fill] = useOpeningState(opening, () =>
    opening.client ? valuesOfClient(opening.client) : valuesOfNewClient(initialNote),
  );
  const [entered, enter] = useOpeningState<Partial<ClientValues>>(opening, () => ({}));
  const [searchModalVisible, showSearch] = useOpeningState(opening, () => false);
  const values = { ...filled, ...entered };
  const change: Change = (next) => enter((before) => ({ ...before, ...next }));

  const business = useBusinessSettings(opening, isVisible, (passFees) => {
    if (!isEdit) fill((before) => ({ ...before, passFees }));
  });

  const contactImport = useContactImport(opening, change);

  return {
    opening,
    isEdit,
    values,
    change,
    canSave: !!values.name.trim() && isLikelyEmail(values.email),
    searchModalVisible,
    setSearchModalVisible: (isShown: boolean) => showSearch(() => isShown),
    ...business,
    isAuNz: allowsTaxFree(business.operatorCountry),
    ...useSaving(opening, isVisible),
    ...contactImport,
    /** Call it once the form has slid in: until then, iOS shows no picker over it. */
    onShown: () => {
      if (!isEdit && autoOpenImport) void contactImport.handleImportContact();
    },
  };
}

/** Read each time the form opens. If that fails, the last settings stay. */
function useBusinessSettings(
  opening: OpenedClientForm,
  isVisible: boolean,
  onFeeDefault: (passFees: boolean) => void,
) {
  const [settings, setSettings] = useState(() => ({
    operatorCountry: getRegion(),
    operatorLoc: null as Place | null,
    isGstRegistered: false,
  }));

  const take = useEffectEvent((profile: Row<'profiles'>) => {
    const { country, home_lat: lat, home_lng: lng } = profile;
    onFeeDefault(profile.default_pass_fees !== false);
    setSettings((before) => ({
      operatorCountry: country || before.operatorCountry,
      operatorLoc: lat && lng ? { lat, lng } : before.operatorLoc,
      // Also false for everybody but the owner: the form then hides the fields for the client's tax.
      isGstRegistered: !!profile.is_gst_registered && getCachedUserId() === getCachedBusinessId(),
    }));
  });
  const takeKept = useEffectEvent((passFees: boolean | null) => {
    if (opening.isOpen && passFees !== null) onFeeDefault(passFees);
  });
  useEffect(() => {
    const businessId = getCachedBusinessId();
    if (!isVisible || !businessId) return;
    // The phone's copy comes first, as a client may be added offline.
    readKeptFeeDefault(businessId)
      .then(takeKept)
      .then(() => fetchBusiness(businessId, 3000))
      .then(
        (profile) => opening.isOpen && take(profile),
        () => {},
      );
  }, [opening, isVisible]);

  return settings;
}

/** After `SLOW_SAVE_MS` the user can tap Save again, while the first save goes on. */
function useSaving(opening: OpenedClientForm, isVisible: boolean) {
  const [saving, update] = useOpeningState(opening, () => false);
  const setSaving = (flag: boolean) => update(() => flag);

  const giveUp = useEffectEvent(() => {
    setSaving(false);
    toast(t('clientForm.saveTimeout'));
  });
  useEffect(() => {
    if (!saving || !isVisible) return;
    const timer = setTimeout(() => giveUp(), SLOW_SAVE_MS);
    return () => clearTimeout(timer);
  }, [saving, isVisible]);

  return { saving, setSaving };
}

function useContactImport(opening: OpenedClientForm, change: Change) {
  const [isImporting, setImporting] = useOpeningState(opening, () => false);
  const [last, setLast] = useState<ContactImport>({});

  async function handleImportContact(): Promise<void> {
    Keyboard.dismiss();
    setLast({});
    setImporting(() => true);
    const { values, ...outcome } = await importContact();
    if (values) change(values);
    setLast(outcome);
    setImporting(() => false);
  }

  return {
    isImporting,
    importError: last.errorKey ? t(last.errorKey) : null,
    importNeedsSettings: !!last.needsSettings,
    handleImportContact,
    openContactsSettings: () => links.openSettings(),
  };
}
