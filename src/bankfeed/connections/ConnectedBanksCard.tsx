/*
 * Draws the card that lists a business's bank accounts and lets the user link, refresh, reconnect
 * or disconnect them. `useConnectedBanks` owns the list and the one action that may run; the card
 * splits the list into linked and ended banks and hands each linked one to a `BankRow`. Presses go
 * back to the hook, and its `running` value decides which buttons are off and which one shows as
 * busy. The card's own state is just whether it is folded out.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { isAuBankFeeds } from '@/app/bankFeedRegion';
import { bankLinkCapable } from './linkBank';
import { BankRow } from './BankRow';
import { type BanksListener, useConnectedBanks } from './useConnectedBanks';
import { whenText } from './whenText';

/** The business's linked bank accounts. The card loads them, and tells the screen around it through `listener`. */
export function ConnectedBanksCard(listener: BanksListener) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const { connections, running, link, disconnect, refresh } = useConnectedBanks(listener);
  const [isExpanded, setIsExpanded] = useState(false);

  // Any status but "disconnected" counts as linked, so a broken bank keeps its row and its
  // Reconnect button. One active, one inactive and one disconnected bank give a title that counts
  // 2, with the third as a line of text below. Until there is a list, both are empty and the card
  // looks as it does without banks.
  const linked = connections?.filter(({ status }) => status !== 'disconnected') ?? [];
  const ended = connections?.filter(({ status }) => status === 'disconnected') ?? [];
  const hasLinked = linked.length > 0;
  // Without a linked bank the card is open whatever `isExpanded` says, so the button to link one
  // is in view. Once a bank is linked, it folds down to the summary unless the user has opened it.
  const isOpen = isExpanded || !hasLinked;
  // One running action turns off the buttons of the whole card. Its name picks the button that
  // shows as busy, and for a disconnect its id picks the row with the spinner.
  const isBusy = running !== null;
  // Where this is false, Reconnect and the link button are off and a hint is shown, while Refresh
  // and Disconnect still work.
  const canLink = bankLinkCapable();

  return (
    <View style={styles.card}>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        onPress={() => setIsExpanded(!isExpanded)}
        style={styles.header}
      >
        <Text style={styles.title}>
          {hasLinked ? t('bankFeed.linkedSummary', { count: linked.length }) : t('bankFeed.linkTitle')}
        </Text>
        <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={20} color={styles.title.color} />
      </Pressable>
      {isOpen ? (
        <>
          {hasLinked ? (
            <Button
              variant="quiet"
              label={t('bankFeed.linkRefresh')}
              disabled={isBusy}
              busy={running?.name === 'sync'}
              onPress={() => void refresh()}
            />
          ) : (
            <Text style={styles.body}>{t('bankFeed.linkBody')}</Text>
          )}
          {linked.map((connection) => (
            <BankRow
              key={connection.id}
              connection={connection}
              isBusy={isBusy}
              isEnding={running?.name === 'disconnect' && running.id === connection.id}
              onReconnect={canLink ? () => void link() : undefined}
              onDisconnect={() => void disconnect(connection)}
            />
          ))}
          {ended.map(({ id, institution_name, display_name, last4, disconnected_at }) => (
            <Text key={id} style={styles.hint}>
              {institution_name || display_name}
              {last4 ? ` ••${last4}` : ''}
              {'  ·  '}
              {t('bankFeed.linkDisconnected', { when: whenText(disconnected_at) })}
            </Text>
          ))}
          <Button
            variant={hasLinked ? 'quiet' : 'main'}
            label={t(hasLinked ? 'bankFeed.linkAnother' : 'bankFeed.linkButton')}
            disabled={isBusy || !canLink}
            busy={running?.name === 'link'}
            onPress={() => void link()}
          />
          {linked.some(({ livemode }) => !livemode) ? (
            <Text style={styles.hint}>
              {t(isAuBankFeeds() ? 'bankFeed.linkTestAu' : 'bankFeed.linkTest')}
            </Text>
          ) : null}
          {canLink ? null : <Text style={styles.hint}>{t('bankFeed.linkNeedsBuild')}</Text>}
        </>
      ) : null}
    </View>
  );
}

/**
 * The header is the press target, hence its minimum height. Its icon reads the colour of `title`.
 */
const makeStyles = (colors: ThemePalette) => {
  const { label, quiet, hint } = textStyles(colors);
  return StyleSheet.create({
    card: cardStyle(colors),
    header: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    title: { ...label, flex: 1 },
    body: quiet,
    hint,
  });
};
