/*
 * Draws the bell and the help button of the header and holds the sheet that the bell opens. The
 * alerts come from the shared store, are filtered by the right to see finances, and then give the
 * bell its count, colour and icon. A number takes precedence over the dot, which stands for news
 * that has no count. Its badge helpers are exported so that the menu button counts in the same
 * way.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { useOfficePermissions } from '@/core/permissions';
import { useAppUpdates } from '../help/appUpdates';
import { useHelp } from '../help/help';
import { useHelpChooser } from '../help/useHelpChooser';
import { t } from '@/i18n/messages';
import { alertItemCount, useAlerts, visibleAlertsForFinances } from '../attention/alertStore';
import { useNeedsYou } from '../attention/needsYou';
import { boldText, light, useTheme } from '../ui/theme';
import { toneColors } from '../ui/tones';
import { AlertsSheet } from './AlertsSheet';
import { Dot, HeaderButton } from './HeaderButton';
import { bellTone } from './looks';

interface Props {
  /** Uses the light colours in the dark theme too. */
  lightSurface?: boolean;
}

/** The bell and the help button. */
export function HeaderAttentionActions({ lightSurface = false }: Props) {
  const theme = useTheme();
  const colors = lightSurface ? light : theme;
  const { refresh } = useNeedsYou();
  const { alerts, unseen, markSeen } = useAlerts();
  const { seeFinances } = useOfficePermissions();
  const { unreadCount } = useAppUpdates();
  const { supportUnread } = useHelp();
  const chooseHelp = useHelpChooser();
  const [isOpen, setIsOpen] = useState(false);
  // Refreshes each time the screen comes into focus. `useCallback` keeps the effect from running
  // again on each render, and `void` keeps the promise from being returned, since an effect may
  // return nothing but a cleanup function.
  useFocusEffect(useCallback(() => void refresh(), [refresh]));

  const visible = visibleAlertsForFinances(alerts, seeFinances);
  const count = alertItemCount(visible);
  const tone = toneColors(colors, bellTone(visible));
  // `unseen` is tied to the filtered list, so alerts that this user may not see don't light the
  // bell.
  const hasNews = (unseen && visible.length > 0) || unreadCount > 0;

  // Marks the alerts as seen on opening, not on closing.
  function open(): void {
    markSeen();
    setIsOpen(true);
  }
  return (
    <>
      <HeaderButton
        icon={hasNews || visible.length ? 'notifications' : 'notifications-outline'}
        label={withCount(t('bell.title'), count)}
        color={count > 0 ? tone.color : colors.textSecondary}
        onPress={open}
      >
        {count > 0 ? (
          <Text
            maxFontSizeMultiplier={BADGE_GROWTH}
            style={[styles.count, tone, { borderColor: colors.bgCard }]}
          >
            {shortCount(count)}
          </Text>
        ) : hasNews ? (
          <Dot color={colors.primary} />
        ) : null}
      </HeaderButton>
      <HeaderButton
        icon="help-circle-outline"
        label={t('header.help')}
        color={supportUnread > 0 ? colors.primary : colors.textSecondary}
        onPress={chooseHelp}
      >
        {supportUnread > 0 ? <Dot color={colors.primary} /> : null}
      </HeaderButton>
      <AlertsSheet visible={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}

/** The label of a button with a badge. */
export const withCount = (label: string, count: number): string =>
  count > 0 ? `${label}, ${shortCount(count)}` : label;

/** The most that a badge grows with the phone's text size. A larger badge would cover its icon. */
export const BADGE_GROWTH = 1.2;

/**
 * 9 stays 9, and 10 turns into the "nine plus" text. Labels use it too, so what is read out
 * matches the badge.
 */
export const shortCount = (count: number) => (count > 9 ? t('phase10.ninePlus') : count);

/**
 * Fixed styles, unlike those of the header: the badge's colours are added when it is drawn,
 * because they depend on the tone and on `lightSurface`.
 */
const styles = StyleSheet.create({
  count: {
    position: 'absolute',
    top: 4,
    right: 2,
    minWidth: 20,
    paddingHorizontal: 4,
    borderWidth: 1,
    borderRadius: 10,
    overflow: 'hidden',
    ...boldText(12),
    lineHeight: 16,
    paddingTop: 2,
    textAlign: 'center',
  },
});
