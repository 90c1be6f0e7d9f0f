import { createContext, useContext } from 'react';
import type { FeedbackType } from '@/help/feedback/sendFeedback';

/** The help chat's tabs: our assistant, and our support people. */
export type HelpTab = 'assistant' | 'human';

export interface Help {
  helpVisible: boolean;
  helpThread: HelpTab;
  /** Whether the next message to support includes the chat with the assistant. */
  attachAssistantChat: boolean;
  /** Replies of our support people that the member hasn't read. */
  supportUnread: number;
  /** The feedback form that is open. */
  feedbackType: FeedbackType | null;
  /** Without a tab, opens support if there are unread replies, else the assistant. */
  openHelp: (tab?: HelpTab, options?: { attachAssistantChat?: boolean }) => void;
  closeHelp: () => void;
  setHelpThread: (tab: HelpTab) => void;
  setAttachAssistantChat: (isAttached: boolean) => void;
  refreshSupportUnread: () => Promise<void>;
  clearSupportUnread: () => void;
  openFeedback: (type: FeedbackType) => void;
  closeFeedback: () => void;
}

export const HelpContext = createContext<Help>({
  helpVisible: false,
  helpThread: 'assistant',
  attachAssistantChat: false,
  supportUnread: 0,
  feedbackType: null,
  openHelp() {},
  closeHelp() {},
  setHelpThread() {},
  setAttachAssistantChat() {},
  refreshSupportUnread: async () => {},
  clearSupportUnread() {},
  openFeedback() {},
  closeFeedback() {},
});

export const useHelp = (): Help => useContext(HelpContext);
