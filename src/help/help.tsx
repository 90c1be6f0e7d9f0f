import type { ReactNode } from 'react';

// There is no help chat and nobody to write to yet.

interface Help {
  /** Replies of our support people that the member hasn't read. */
  supportUnread: number;
}

const NOTHING: Help = { supportUnread: 0 };

export const useHelp = (): Help => NOTHING;

/** Answers what shows the ways to get help. */
export const useHelpChooser = () => showNothing;
const showNothing = (): void => {};

export const HelpProvider = ({ children }: { children: ReactNode }) => children;

export const HelpChatModal = () => null;

export const GlobalFeedbackModal = () => null;
