import { Fragment } from 'react';
import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { type HelpMessage, WELCOME } from './helpChat';
import { Bubble, StressedText } from './ui/Bubble';
import { ChatInput } from './ui/ChatInput';
import { ChatList } from './ui/ChatList';
import { TalkToHuman } from './ui/TalkToHuman';
import { TypingDots } from './ui/TypingDots';

interface Props {
  messages: HelpMessage[];
  /** An answer is awaited. */
  loading: boolean;
  typed: string;
  onType: (text: string) => void;
  onSend: (text: string) => void;
  onTalkToHuman: () => void;
}

export function AssistantTab({ messages, loading, typed, onType, onSend, onTalkToHuman }: Props) {
  const texts = useTextStyles();
  return (
    <>
      <ChatList>
        {messages.map((message) => {
          const isOwn = message.role === 'user';
          const text = message.id === WELCOME.id ? t('support.assistantWelcome') : message.content;
          return (
            <Fragment key={message.id}>
              <Bubble isOwn={isOwn}>
                <StressedText isOwn={isOwn} text={text} />
              </Bubble>
              {message.offerHuman ? (
                <>
                  <Text style={texts.hint}>{t('support.offerLine')}</Text>
                  <TalkToHuman onPress={onTalkToHuman} />
                </>
              ) : null}
            </Fragment>
          );
        })}
        {loading ? (
          <Bubble>
            <TypingDots />
          </Bubble>
        ) : null}
      </ChatList>
      <ChatInput
        placeholder="Ask anything..."
        maxLength={500}
        submitBehavior="submit"
        returnKeyType="send"
        isBusy={loading}
        value={typed}
        onChangeText={onType}
        onSend={onSend}
      />
    </>
  );
}
