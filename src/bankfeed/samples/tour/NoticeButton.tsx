/*
 * Draws the button for the sample notification in its ready, busy and sent states. It keeps no
 * state itself: the flags, the highlight and the press handler come from the parent. Being busy
 * blocks a press, but being sent doesn't, so the notice can be sent again.
 */
import type { Ref } from 'react';
import { Pressable, StyleSheet, Text, type ViewInstance } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { useSampleNotification } from './useSampleNotification';

interface Props {
  /**
   * Just the two flags. Sending stays with the parent, through `onPress`.
   */
  notice: Pick<ReturnType<typeof useSampleNotification>, 'isBusy' | 'isSent'>;
  /** The tour is at this button. */
  highlight: boolean;
  onPress: () => void;
  /**
   * Handed on to the `Pressable`, so the parent holds the view of the button itself.
   */
  ref?: Ref<ViewInstance>;
}

export function NoticeButton({ notice: { isBusy, isSent }, highlight, onPress, ref }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { color } = isSent ? styles.sentLabel : styles.label;
  // Serves as visible text and as accessible name, so the two can't drift apart.
  const label = t(isSent ? 'bankFeed.notificationSent' : 'bankFeed.notificationButton');
  return (
    <Pressable
      ref={ref}
      role="button"
      aria-label={label}
      aria-busy={isBusy}
      disabled={isBusy}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        isSent && styles.sent,
        highlight && styles.highlight,
        (pressed || isBusy) && styles.dimmed,
      ]}
    >
      <Icon name={isSent ? 'checkmark' : 'notifications'} size={20} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

/**
 * Later styles win in the button's list: on a sent button, `highlight` replaces the border color
 * of `sent`, while its background stays.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    sent: { borderColor: colors.successSoft, backgroundColor: colors.successBg },
    highlight: { borderWidth: 2, borderColor: colors.primary },
    dimmed: { opacity: 0.5 },
    label: { ...textStyles(colors).label, flex: 1 },
    sentLabel: { color: colors.successText },
  });
