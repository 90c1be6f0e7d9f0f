import type { ReactNode } from 'react';

/** A note on what is new in the app. */
export interface AppUpdate {
  id: string;
  title: string;
  body: string;
  published_at: string;
  cta_label: string | null;
  cta_url: string | null;
}

interface AppUpdates {
  /** Newest first. */
  updates: AppUpdate[];
  unreadCount: number;
  /** Shows the notes. */
  open: () => void;
  close: () => void;
}

// No notes are published yet.

const NONE: AppUpdates = { updates: [], unreadCount: 0, open() {}, close() {} };

export const useAppUpdates = (): AppUpdates => NONE;

export const AppUpdatesProvider = ({ children }: { children: ReactNode }) => children;

export const AppUpdatesModal = () => null;

/** No version of the app is out of date yet. */
export const LegacyVersionBanner = () => null;
