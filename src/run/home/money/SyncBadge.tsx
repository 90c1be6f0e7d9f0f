import { Pressable, StyleSheet, Text, View } from 'react-native';
import { showOfflineNotesEntry } from '@/app/menu/rules';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

export interface SyncCounts {
  queuedCount: number;
  syncErrorCount: number;
  /** Notes of possible jobs that aren't booked yet. */
  openNotesCount: number;
}

interface Props extends SyncCounts {
  isOffline: boolean;
  onOpenNotes: () => void;
}

function badgeText({ isOffline, queuedCount, syncErrorCount, openNotesCount }: Props): string | null {
  if (openNotesCount) return t('home.offlineNotesWaiting', { count: openNotesCount });
  if (isOffline) return queuedCount ? t('home.bushModePending', { count: queuedCount }) : t('home.bushMode');
  if (queuedCount) return t('home.syncing', { count: queuedCount });
  return syncErrorCount ? t('home.notSynced', { count: syncErrorCount }) : null;
}

/** Tells that the phone is offline, or has data that the backend lacks. Otherwise renders nothing. */
export function SyncBadge(props: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const text = badgeText(props);
  if (!text) return null;
  const badge = (
    <View style={styles.badge}>
      <Icon name={props.isOffline ? 'leaf' : 'sync'} size={14} color={styles.text.color} />
      <Text style={styles.text}>{text}</Text>
    </View>
  );
  if (!showOfflineNotesEntry(props.isOffline, props.openNotesCount)) return badge;
  return (
    <Pressable role="button" aria-label={text} onPress={props.onOpenNotes} style={styles.button}>
      {badge}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // As high as a thumb needs, without pushing the run down by as much.
    button: { minHeight: 48, marginVertical: -Spacing.sm, alignSelf: 'flex-end', justifyContent: 'center' },
    badge: {
      flexDirection: 'row',
      alignItems: 'center',
      alignSelf: 'flex-end',
      gap: 6,
      marginVertical: Spacing.xs,
      paddingHorizontal: 10,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    text: { flexShrink: 1, ...boldText(12), color: colors.warningText },
  });
