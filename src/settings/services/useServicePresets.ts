import { useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { generateLocalUuid } from '@/core/net';
import type { TextKey } from '@/i18n/messages';
import type { UserService } from '@/jobs/fields/services';
import { useSettingsStore } from '../screen/useSettingsStore';
import { EMPTY_PRESET, formOfPreset, type PresetForm, readPreset } from './presetForm';
import { addPreset, changePreset, removePreset } from './savePreset';

/** The price list, and the form in which the owner edits one of its services or a new one. */
export function useServicePresets() {
  const { store, settings } = useSettingsStore();
  const [form, setForm] = useState(EMPTY_PRESET);
  /** Null for a new service. */
  const [edited, setEdited] = useState<UserService | null>(null);
  const [newId, setNewId] = useState('');
  const [error, setError] = useState<TextKey | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [isSaving, whileSaving] = useBusy();

  function open(preset: UserService | null): void {
    setEdited(preset);
    setNewId(generateLocalUuid());
    setForm(preset ? formOfPreset(preset) : EMPTY_PRESET);
    setError(null);
    setIsOpen(true);
  }

  function reload(): void {
    // A load that is running may have missed this change. `noteSaved` makes it start again.
    store.noteSaved();
    void store.fetchInitialData();
  }

  async function save(): Promise<void> {
    const values = readPreset(form);
    if (typeof values === 'string') return setError(values);
    setError(null);
    const isSaved = await (edited ? changePreset(edited, values) : addPreset(newId, values));
    if (isSaved) setIsOpen(false);
    // A new service may be stored although no answer came. It must be listed, or the owner would add it again.
    if (isSaved || !edited) reload();
  }

  return {
    services: settings.services,
    form,
    isNew: !edited,
    error,
    isOpen,
    isSaving,
    change: (fields: Partial<PresetForm>) => setForm((old) => ({ ...old, ...fields })),
    clearError: () => setError(null),
    openNewServiceModal: useStableCallback(() => open(null)),
    openServiceForEdit: useStableCallback(open),
    handleAddService: () => void whileSaving(save),
    /** Does nothing during a save: a successful save closes the sheet, even if it shows another service by then. */
    close: () => {
      if (!isSaving) setIsOpen(false);
    },
    deleteServicePreset: useStableCallback(async (preset: UserService) => {
      if (await removePreset(preset)) reload();
    }),
  };
}

export type ServicePresets = ReturnType<typeof useServicePresets>;
