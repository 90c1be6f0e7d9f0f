import { useEffect, useState } from 'react';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import { useLoad } from '@/app/ui/useLoad';
import { confirmDialog } from '@/core/dialogs';
import { isNetReachable } from '@/core/net';
import { getQueuedNoteBookingIds } from '@/core/offline/queue';
import { t } from '@/i18n/messages';
import { network } from '@/platform/network';
import { type BushNote, deleteNote, getNotes, isUnbooked, saveNote } from './journal';

export type NoteTexts = Pick<BushNote, 'name' | 'address' | 'details'>;

interface Listed {
  notes: BushNote[];
  /** The notes whose booking waits to be sent. */
  queuedIds: ReadonlySet<string>;
}

const NONE: Listed = { notes: [], queuedIds: new Set() };

/** The notes to book, and whether the phone is online. Updates while the screen is open. */
export function useNotes() {
  const { data: listed, reload } = useLoad(() => readListed().catch(() => null), []);
  const [isOnline, setIsOnline] = useState(true);
  const [saveFailure, setSaveFailure] = useState('');

  useEffect(() => network.subscribe((state) => setIsOnline(isNetReachable(state))), []);
  useReloadOnReturn(() => {
    setSaveFailure('');
    void reload();
  });

  /** Returns whether the change is stored. */
  async function attempt(change: () => Promise<unknown>): Promise<boolean> {
    setSaveFailure('');
    try {
      await change();
      void reload();
      return true;
    } catch {
      setSaveFailure(t('bush.saveFailed'));
      return false;
    }
  }

  const save = ({ name, address, details }: NoteTexts) => attempt(() => saveNote(name, address, details));

  async function remove({ id }: BushNote): Promise<void> {
    const isSure = await confirmDialog({
      title: t('bush.deleteNote'),
      message: t('bush.areYouSure'),
      confirmText: t('common.delete'),
      destructive: true,
    });
    if (isSure) await attempt(() => deleteNote(id));
  }

  const failure = saveFailure || (listed === null ? t('bush.loadFailed') : '');
  return { ...(listed ?? NONE), isLoaded: listed !== undefined, isOnline, failure, save, remove };
}

async function readListed(): Promise<Listed> {
  const [notes, queuedIds] = await Promise.all([getNotes(), getQueuedNoteBookingIds()]);
  return { notes: notes.filter(isUnbooked), queuedIds };
}
