/*
 * Lists the clients' unread replies and opens the conversation when one is tapped.
 * `useUnreadReplies` supplies the list, the failure flag and `reload`, and the screen chooses what
 * to draw from the first two. Once there is a list, a later failure only adds a row above it,
 * while without one the failure or the loading sign takes the whole space. Retrying and pulling
 * down both go through the same `reload`.
 */
import { FlatList, Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { EmptyState } from '@/app/ui/EmptyState';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import type { UnreadSmsReply } from '../smsInboxData';
import { replyTime } from './moments';
import { useUnreadReplies } from './useUnreadReplies';

/** The clients' unread replies. A tap on one opens the conversation with that client. */
export function ClientRepliesScreen({ navigation }: ScreenProps<'ClientReplies'>) {
  // An empty array still counts as a list and shows "No new replies". Only a missing one leads to
  // the loading sign or the full failure.
  const { replies, hasFailed, reload } = useUnreadReplies();
  // Tied to the pull alone, so a read that starts in another way doesn't show the spinner.
  const [isPulled, whilePulled] = useBusy();
  // Added to the list's bottom padding, so the last reply can be scrolled clear of the system's
  // bar.
  const { bottom } = useSafeAreaInsets();
  const styles = useThemedStyles(makeStyles);
  // Shared by the row above a list and the full-size failure, so both say the same and retry the
  // same way.
  const failed = { message: t('clientReplies.loadFailed'), onRetry: reload };

  return (
    <View style={styles.screen}>
      <AppHeader showBack title={t('clientReplies.title')} />
      {replies ? (
        <FlatList
          data={replies}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => (
            <Reply
              reply={item}
              onOpen={() =>
                navigation.navigate('ClientDetails', { clientId: item.clientId, tab: 'messages' })
              }
            />
          )}
          ListHeaderComponent={hasFailed ? <RetryRow {...failed} /> : undefined}
          ListEmptyComponent={<EmptyState text={t('clientReplies.empty')} />}
          refreshControl={<PullToReload refreshing={isPulled} onRefresh={() => whilePulled(reload)} />}
          contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.md }]}
        />
      ) : hasFailed ? (
        <LoadFailed {...failed} />
      ) : (
        <Loading />
      )}
    </View>
  );
}

/**
 * One button for the whole card. The unknown-client label replaces only a null or undefined name,
 * so an empty string would be drawn as it is. Name and body are cut to one and two lines, and the
 * conversation is a tap away.
 */
function Reply({ reply, onOpen }: { reply: UnreadSmsReply; onOpen: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      onPress={onOpen}
      style={({ pressed }) => [styles.reply, pressed && styles.pressed]}
    >
      <View style={styles.head}>
        <Text numberOfLines={1} style={styles.name}>
          {reply.clientName ?? t('clientReplies.unknownClient')}
        </Text>
        <Text style={styles.time}>{replyTime(reply.at)}</Text>
      </View>
      <Text numberOfLines={2} style={styles.body}>
        {reply.body}
      </Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const texts = textStyles(colors);
  // `flexGrow` lets the content fill the screen even with no replies. In the head, the name's
  // `flex` takes the spare width, which keeps the time at the right edge and makes a long name
  // give way.
  return StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    list: { flexGrow: 1, gap: Spacing.sm, padding: Spacing.md },
    reply: { gap: Spacing.xs, padding: Spacing.md, borderRadius: Radius.md, backgroundColor: colors.bgCard },
    pressed: { opacity: 0.6 },
    head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    name: { ...texts.label, flex: 1 },
    time: texts.hint,
    body: texts.body,
  });
};
