import { type ReactNode, useEffect, useState } from 'react';
import { registerOpenSupportThread } from '@/app/navigation/ref';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { onAuthCachesCleared } from '@/core/identity';
import { push } from '@/platform/push';
import type { FeedbackType } from './feedback/sendFeedback';
import { type Help, HelpContext, type HelpTab } from '@/app/help/help';
import { rememberHasThread } from './support/marks';
import { useSupportUnread } from './support/useSupportUnread';

interface Props {
  /** False until the member has a business. */
  isSignedInAndSetUp?: boolean;
  children: ReactNode;
}

/** Holds which help is open, and whether support has replied. */
export function HelpProvider({ isSignedInAndSetUp = true, children }: Props) {
  const [helpVisible, setHelpVisible] = useState(false);
  const [helpThread, setHelpThread] = useState<HelpTab>('assistant');
  const [attachAssistantChat, setAttachAssistantChat] = useState(false);
  const [feedbackType, setFeedbackType] = useState<FeedbackType | null>(null);
  const unread = useSupportUnread(isSignedInAndSetUp);
  const { supportUnread, refreshSupportUnread } = unread;

  const openHelp = useStableCallback<Parameters<Help['openHelp']>, void>((tab, options) => {
    setHelpThread(tab ?? (supportUnread > 0 ? 'human' : 'assistant'));
    setAttachAssistantChat(options?.attachAssistantChat === true);
    setHelpVisible(true);
  });

  useEffect(() => {
    registerOpenSupportThread(() => {
      void rememberHasThread();
      openHelp('human');
    });
    return push?.onReceive((data) => {
      if (Object(data).type === 'support_reply') void rememberHasThread().then(refreshSupportUnread);
    });
  }, [openHelp, refreshSupportUnread]);

  // Otherwise the next member would find the help open.
  useEffect(
    () =>
      onAuthCachesCleared(() => {
        setHelpVisible(false);
        setFeedbackType(null);
      }),
    [],
  );

  const help: Help = {
    ...unread,
    helpVisible,
    helpThread,
    attachAssistantChat,
    feedbackType,
    openHelp,
    closeHelp: () => setHelpVisible(false),
    setHelpThread,
    setAttachAssistantChat,
    openFeedback: setFeedbackType,
    closeFeedback: () => setFeedbackType(null),
  };
  return <HelpContext value={help}>{children}</HelpContext>;
}
