import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react';
import { registerOpenWhatsNew } from '@/app/navigation/ref';
import { useLoad } from '@/app/ui/useLoad';
import { storage } from '@/platform/storage';
import { type AppUpdateNotice, AppUpdatesContext } from '@/app/help/appUpdates';
import { fetchUpdateNotes } from './updateNotesData';

const LAST_SEEN_KEY = 'tavrel_updates_last_seen';

const remember = (lastSeen: string) => void storage.set(LAST_SEEN_KEY, lastSeen).catch(() => {});

interface Notes {
  updates: AppUpdateNotice[];
  /** The publication time of the newest note that counts as seen, or empty. */
  lastSeen: string;
}

const NO_NOTES: Notes = { updates: [], lastSeen: '' };

async function loadNotes(): Promise<Notes> {
  const lastSeen = await storage.get(LAST_SEEN_KEY).catch(() => null);
  const updates = await fetchUpdateNotes();
  const newest = updates[0]?.published_at ?? '';
  // For a new user, the existing notes are no news.
  if (!lastSeen && newest) remember(newest);
  return { updates, lastSeen: lastSeen || newest };
}

/** Holds what is new in the app, and whether the member is reading it. */
export function AppUpdatesProvider({ children }: { children: ReactNode }) {
  const { data: { updates, lastSeen } = NO_NOTES, reload } = useLoad(loadNotes, []);
  /** The publication time of the newest note, set when the member closes the notes. */
  const [seenHere, setSeenHere] = useState('');
  const [modalVisible, setModalVisible] = useState(false);
  const open = useCallback(() => setModalVisible(true), []);

  useEffect(() => {
    registerOpenWhatsNew(() => {
      open();
      // The tapped notice may be about a note that was published after the first load.
      void reload();
    });
  }, [open, reload]);

  const newest = updates[0]?.published_at;
  const close = useCallback(() => {
    setModalVisible(false);
    if (!newest) return;
    setSeenHere(newest);
    remember(newest);
  }, [newest]);

  const value = useMemo(() => {
    const seenAt = Date.parse(seenHere || lastSeen);
    const unreadCount = updates.filter((note) => Date.parse(note.published_at) > seenAt).length;
    return { updates, unreadCount, modalVisible, open, close };
  }, [updates, seenHere, lastSeen, modalVisible, open, close]);
  return <AppUpdatesContext value={value}>{children}</AppUpdatesContext>;
}
