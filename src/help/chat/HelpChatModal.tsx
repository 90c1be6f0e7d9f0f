import { useState } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { useHelp } from '@/app/help/help';
import { useSupportThread } from '../support/useSupportThread';
import { AssistantTab } from './AssistantTab';
import { transcriptOf } from './helpChat';
import { SupportTab } from './SupportTab';
import { ChatTabs } from './ui/ChatTabs';
import { TalkToHuman } from './ui/TalkToHuman';
import { useHelpChat } from './useHelpChat';

/** The help chat, over any screen: with our assistant, and with our support people. */
export function HelpChatModal() {
  useLanguage();
  const help = useHelp();
  const { helpVisible, helpThread, attachAssistantChat, supportUnread, closeHelp } = help;
  const isWithAssistant = helpThread === 'assistant';
  const chat = useHelpChat(helpVisible);
  const thread = useSupportThread(helpVisible && !isWithAssistant, help.clearSupportUnread);
  // Kept here, as a hidden modal loses what was typed into it.
  const [question, setQuestion] = useState('');
  const [message, setMessage] = useState('');

  const transcript = transcriptOf(chat.messages);
  const hasQuestion = transcript.some(({ role }) => role === 'user');
  const isChatAttached = attachAssistantChat && hasQuestion;

  function talkToHuman(): void {
    help.setAttachAssistantChat(hasQuestion);
    help.setHelpThread('human');
  }

  function writeToSupport(text: string): void {
    if (!thread.isReady()) return setMessage(text); // it stays in its field
    void thread.send(text, isChatAttached ? transcript : null);
    help.setAttachAssistantChat(false);
  }

  return (
    <PageSheet
      visible={helpVisible}
      title={t('menu.helpTitle')}
      action={isWithAssistant ? <TalkToHuman onPress={talkToHuman} /> : null}
      onClose={closeHelp}
    >
      <ChatTabs selected={helpThread} hasReply={supportUnread > 0} onSelect={help.setHelpThread} />
      {isWithAssistant ? (
        <AssistantTab
          messages={chat.messages}
          loading={chat.loading}
          typed={question}
          onType={setQuestion}
          onSend={(text) => void chat.sendMessage(text)}
          onTalkToHuman={talkToHuman}
        />
      ) : (
        <SupportTab
          thread={thread}
          isChatAttached={isChatAttached}
          onDetach={() => help.setAttachAssistantChat(false)}
          typed={message}
          onType={setMessage}
          onSend={writeToSupport}
        />
      )}
    </PageSheet>
  );
}
