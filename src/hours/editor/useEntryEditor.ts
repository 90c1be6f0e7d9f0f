import { useState } from 'react';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toastError } from '@/core/dialogs';
import { changesOf, type ColumnGroup } from '@/core/edits';
import { requireBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { hoursSpan } from '../requests/words';
import { deleteEntry, saveEntry } from './entryData';
import { type EntryForm, readShift } from './entryForm';

/**
 * Adds, corrects or deletes one clock entry. Calls `reload` after each change and each failure, as the change may have
 * arrived.
 */
export function useEntryEditor(opened: EntryForm, zone: string, reload: () => Promise<void>) {
  const [isOpen, setIsOpen] = useState(true);
  const [form, setForm] = useState(opened);
  const [isSaving, whileSaving] = useBusy();
  const { entryId, day } = form;

  async function save(): Promise<void> {
    const shift = readShift(form, zone);
    const errors = 'errors' in shift ? shift.errors : {};
    setForm({ ...form, errors });
    if ('errors' in shift) return;
    const times = changesOf(shift, readShift(opened, zone));
    const isEndChanged = 'clock_out' in times;
    const changes = {
      ...times,
      ...(isEndChanged && { auto_clock_out: false }),
      // Saves the start without its seconds, even if only the end was changed. Otherwise, a shift from 07:00:40 to
      // 13:30 would be paid a minute less than its times on screen.
      ...(Object.keys(times).length && { clock_in: shift.clock_in, source: 'manual' as const }),
    };
    const together: ColumnGroup<'time_entries'> = {
      columns: [
        'clock_in',
        'source',
        // If others have changed a listed column, `saveEdit` asks the user which times to keep. The end isn't listed if
        // the shift was still open and the user left its end alone: the member may simply have clocked off.
        ...(isEndChanged || !form.hadOpenEnd ? (['clock_out', 'auto_clock_out'] as const) : []),
      ],
      show: ({ clock_in, clock_out }) => hoursSpan({ start: clock_in, end: clock_out }, zone),
    };
    try {
      const isSaved = await saveEntry(dayOf(form), { loaded: form.recorded ?? null, changes, together });
      if (!isSaved) return;
    } catch (failure) {
      toastError(humanizeDbError(failure, t('timesheets.saveEntryFailed')));
      void reload();
      return;
    }
    const [had_entry, has_clock_out] = [entryId !== null, shift.clock_out !== null];
    logger.logEvent('timesheet_entry_saved', { date: day, had_entry, has_clock_out });
    setIsOpen(false);
    void reload();
  }

  const remove = useOneAtATime(async () => {
    const isSure = await confirmDialog({
      title: t('timesheets.deleteEntryTitle'),
      message: t('timesheets.deleteEntryBody', { name: form.name, date: localizedDay(day) }),
      confirmText: t('common.delete'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!isSure || !entryId) return;
    await whileSaving(async () => {
      try {
        await deleteEntry(entryId, dayOf(form));
      } catch (failure) {
        toastError(humanizeDbError(failure, t('timesheets.deleteEntryFailed')));
        void reload();
        return;
      }
      logger.logEvent('timesheet_entry_deleted', { date: day });
      setIsOpen(false);
      void reload();
    });
  });

  return {
    isOpen,
    form,
    isSaving,
    change: (fields: Partial<EntryForm>) => setForm((before) => ({ ...before, ...fields })),
    close: () => {
      if (!isSaving) setIsOpen(false);
    },
    save: () => void whileSaving(save),
    remove: () => void remove(),
  };
}

export type EntryEditor = ReturnType<typeof useEntryEditor>;

function dayOf({ userId, day }: EntryForm) {
  const businessId = requireBusinessId();
  return { business_id: businessId, user_id: userId, scheduled_date: day };
}
