import { useContext, useState } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { CloseButton } from '@/app/ui/CloseButton';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { useHelp } from '../help';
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
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const help = useHelp();
  const { helpVisible, helpThread, attachAssistantChat, supportUnread, closeHelp } = help;
  const isWithAssistant = helpThread === 'assistant';
  const chat = useHelpChat(helpVisible);
  const thread = useSupportThread(helpVisible && !isWithAssistant, help.clearSupportUnread);
  // A hidden modal drops what it held. What the member has typed stays here.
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
    <ModalLayer
      allowSwipeDismissal
      visible={helpVisible}
      animationType="slide"
      presentationStyle="pageSheet"
      aria-label={t('menu.helpTitle')}
      onRequestClose={closeHelp}
    >
      <View
        style={[
          styles.page,
          { paddingTop: Platform.OS === 'ios' ? 0 : insets?.top, paddingBottom: insets?.bottom },
        ]}
      >
        <View style={styles.header}>
          <Text role="heading" style={styles.title}>
            {t('menu.helpTitle')}
          </Text>
          {isWithAssistant ? <TalkToHuman onPress={talkToHuman} /> : null}
          <CloseButton label={t('common.close')} onPress={closeHelp} />
        </View>
        <ChatTabs selected={helpThread} hasReply={supportUnread > 0} onSelect={help.setHelpThread} />
        <KeyboardSafeView>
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
        </KeyboardSafeView>
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    header: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingLeft: Spacing.md,
      paddingRight: Spacing.xs,
    },
    title: { ...textStyles(colors).title, flex: 1 },
  });
