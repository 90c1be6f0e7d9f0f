import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { useSupportThread } from '../support/useSupportThread';
import { ChatInput } from './ui/ChatInput';
import { ChatList } from './ui/ChatList';
import { SupportRow } from './ui/SupportRow';

interface Props {
  thread: ReturnType<typeof useSupportThread>;
  /** The next message includes the chat with the assistant. */
  isChatAttached: boolean;
  onDetach: () => void;
  typed: string;
  onType: (text: string) => void;
  onSend: (text: string) => void;
}

export function SupportTab({ thread, isChatAttached, onDetach, typed, onType, onSend }: Props) {
  const { rows, status, loaded, loadError, refresh, retry } = thread;
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const failed = { message: t('support.loadFailed'), onRetry: () => void refresh() };
  const empty = !loaded ? <Loading /> : loadError ? <LoadFailed {...failed} /> : null;
  const below = loadError ? (
    <RetryRow {...failed} />
  ) : status === 'sorted' ? (
    <Text style={styles.note}>{t('support.sortedNote')}</Text>
  ) : null;
  return (
    <>
      <ChatList>
        <Text style={texts.hint}>{t('support.intro')}</Text>
        {rows.map((row, place) => (
          <SupportRow
            key={row.kind === 'message' ? row.message.id : `pending-${row.item.client_msg_id}`}
            row={row}
            isLast={place === rows.length - 1}
            onRetry={(id) => void retry(id)}
          />
        ))}
        {rows.length > 0 ? below : empty}
      </ChatList>
      {isChatAttached ? (
        <View style={styles.strip}>
          <Icon name="attach" size={20} color={styles.stripText.color} />
          <Text style={styles.stripText}>{t('support.attachNote')}</Text>
          <IconButton icon="close" label={t('support.attachRemove')} onPress={onDetach} />
        </View>
      ) : null}
      <ChatInput
        placeholder={t(status === 'waiting' ? 'support.placeholderFollowUp' : 'support.placeholder')}
        maxLength={4000}
        value={typed}
        onChangeText={onType}
        onSend={onSend}
      />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    note: { ...textStyles(colors).hint, textAlign: 'center' },
    strip: {
      // Small phones have no room for both the strip and a long message above the keyboard.
      flexShrink: 1,
      overflow: 'hidden',
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingLeft: Spacing.md,
      backgroundColor: colors.infoBg,
    },
    stripText: { ...textStyles(colors).hint, flex: 1, color: colors.textPrimary },
  });
