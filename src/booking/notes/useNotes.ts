import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef, useState } from 'react';
import { confirmDialog } from '@/core/dialogs';
import { isNetReachable } from '@/core/net';
import { getQueuedNoteBookingIds } from '@/core/offline/queue';
import { onReplayed } from '@/core/offline/replay';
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

/** The notes that wait to be booked, and the network, for as long as the screen is in front. */
export function useNotes() {
  const [listed, setListed] = useState<Listed>();
  const [isOnline, setIsOnline] = useState(true);
  const [failure, setFailure] = useState('');
  const loads = useRef(0);

  const reload = useCallback(async () => {
    const load = ++loads.current;
    const found = await readListed().catch(() => null);
    if (load !== loads.current) return;
    setListed(found ?? NONE);
    if (!found) setFailure(t('bush.loadFailed'));
  }, []);

  useFocusEffect(
    useCallback(() => {
      setFailure('');
      void reload();
      const stops = [
        network.subscribe((state) => setIsOnline(isNetReachable(state))),
        onReplayed(() => void reload()),
      ];
      return () => stops.forEach((stop) => stop());
    }, [reload]),
  );

  /** Answers whether the change is stored. */
  async function attempt(change: () => Promise<unknown>): Promise<boolean> {
    setFailure('');
    try {
      await change();
      void reload();
      return true;
    } catch {
      setFailure(t('bush.saveFailed'));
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

  return { ...(listed ?? NONE), isLoaded: !!listed, isOnline, failure, save, remove };
}

async function readListed(): Promise<Listed> {
  const [notes, queuedIds] = await Promise.all([getNotes(), getQueuedNoteBookingIds()]);
  return { notes: notes.filter(isUnbooked), queuedIds };
}
