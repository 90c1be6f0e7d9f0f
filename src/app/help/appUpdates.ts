import { createContext, useContext } from 'react';
import type { Row } from '@/core/database';

/** A note on what is new in the app. */
export type AppUpdateNotice = Omit<Row<'app_updates'>, 'is_active'>;

export interface AppUpdates {
  /** Newest first. */
  updates: AppUpdateNotice[];
  unreadCount: number;
  modalVisible: boolean;
  open: () => void;
  /** Hides the notes, and marks them all as read. */
  close: () => void;
}

export const AppUpdatesContext = createContext<AppUpdates>({
  updates: [],
  unreadCount: 0,
  modalVisible: false,
  open() {},
  close() {},
});

export const useAppUpdates = (): AppUpdates => useContext(AppUpdatesContext);
