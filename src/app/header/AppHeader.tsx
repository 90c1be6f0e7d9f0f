/*
 * Draws the bar at the top of a screen: a menu or back button, the title, the bell and help
 * buttons, and a button on the right. `AppHeader` chooses from its props which parts appear, and
 * the small components below it fetch their own state through hooks. With nothing but a title it
 * shows the menu on the left and, on the right, a way home, or to the settings when the screen is
 * a home screen. A caller can replace the icon, label and action of the right button separately.
 */
import { useNavigation, useRoute } from '@react-navigation/native';
import { useEffect } from 'react';
import { Animated, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isOperator } from '@/core/identity';
import { usePendingAppUpdate } from '../help/usePendingAppUpdate';
import { t, type TextKey } from '@/i18n/messages';
import { refocusIfLost } from '@/platform/focus';
import { headerHomeRoute } from '../navigation/routes';
import { useNeedsYou } from '../attention/needsYou';
import { useMenu } from '../menu/menu';
import { openScreen } from '../navigation/ref';
import { isHomeRoute } from '../navigation/routes';
import type { IconName } from '../ui/Icon';
import { Logo } from '../ui/Logo';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '../ui/theme';
import { useWiggle } from '../ui/useWiggle';
import { BADGE_GROWTH, HeaderAttentionActions, shortCount, withCount } from './HeaderAttentionActions';
import { Dot, HeaderButton } from './HeaderButton';

interface Props {
  /** "Tavrel" shows the logo. */
  title?: string;
  /**
   * Also brings the right button back on a screen with `showBack`, which otherwise has none.
   */
  rightIcon?: IconName;
  /** Says to screen readers what `onRightPress` does. */
  rightLabel?: string;
  /**
   * Replaces the default of going home or to the settings. Without it, a custom icon would still
   * do that.
   */
  onRightPress?: () => void;
  /** Shows a back button in place of the menu. */
  showBack?: boolean;
  /** By default, goes back one screen. */
  onBack?: () => void;
  /** Hides the alerts and the help, whose screens would open under the sheet. */
  isInSheet?: boolean;
}

/**
 * Maps the fixed English titles that screens pass in to their translations. A title that isn't
 * listed is shown unchanged, so callers can also pass text that is already translated or a name.
 * The keys must match the passed titles letter for letter.
 */
const TITLE_KEYS = new Map<string, TextKey>([
  ['Calendar', 'calendar.title'],
  ['Clients', 'clients.title'],
  ['Invoices & Tax', 'invoices.title'],
  ['Quotes', 'quotes.title'],
  ['Expenses', 'expenses.title'],
  ['Timesheets', 'timesheets.title'],
  ['Bulk Email', 'bulkEmail.title'],
  ['Vuda Zovezuv', 'bush.title'],
  ['Offline notes', 'bush.title'],
  ['Settings', 'settings.title'],
  ['My Run', 'crew.myRun'],
  ['What Can Tavrel Do?', 'whatCan.title'],
]);

/**
 * The top inset is added as padding, so the bar's background reaches behind the status bar while
 * its buttons stay below it.
 */
export function AppHeader(props: Props) {
  const { title, rightIcon, rightLabel, onRightPress, showBack, onBack, isInSheet } = props;
  const styles = useThemedStyles(makeStyles);
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.header, { paddingTop: top }]}>
      {showBack ? <BackButton onPress={onBack} /> : <MenuButton />}
      <View style={styles.centre}>{title ? <Title title={title} /> : null}</View>
      {isInSheet ? null : <HeaderAttentionActions />}
      {showBack && !rightIcon ? null : (
        <RightButton
          icon={rightIcon}
          label={rightLabel}
          onPress={onRightPress}
          mayMarkUpdate={!showBack && !rightIcon}
        />
      )}
    </View>
  );
}

/**
 * A given `onPress` replaces going back altogether; a caller that still wants to leave the screen
 * has to navigate itself.
 */
function BackButton({ onPress }: { onPress?: () => void }) {
  const navigation = useNavigation();
  return (
    <HeaderButton
      icon="arrow-back"
      label={t('common.back')}
      color={useTheme().textPrimary}
      onPress={onPress ?? navigation.goBack}
    />
  );
}

/**
 * The button wiggles and carries a badge while something needs the user. Icon and badge sit in the
 * same animated view, so they turn together, and the label says the count for those who can't see
 * the badge.
 */
function MenuButton() {
  const { showMenu } = useMenu();
  const { total } = useNeedsYou();
  const rotate = useWiggle(total > 0);
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <Animated.View style={{ transform: [{ rotate }] }}>
      <HeaderButton
        icon="menu"
        label={withCount(t('menu.title'), total)}
        color={colors.textPrimary}
        onPress={showMenu}
      >
        {total > 0 ? (
          <Text maxFontSizeMultiplier={BADGE_GROWTH} style={styles.badge}>
            {shortCount(total)}
          </Text>
        ) : null}
      </HeaderButton>
    </Animated.View>
  );
}

function Title({ title }: { title: string }) {
  const styles = useThemedStyles(makeStyles);
  const isLogo = title === 'Tavrel';
  // Runs again when the title changes, not just when the screen opens. The logo is left out, as it
  // has no heading text.
  useEffect(() => {
    if (!isLogo) refocusIfLost(); // many screens open before their title is known
  }, [isLogo, title]);
  if (isLogo) return <Logo />;
  const key = TITLE_KEYS.get(title);
  // The sizes below go by the translated text, not by the title passed in: 15 characters keep font
  // size 18, 16 get 14. Text without a space stays on one line.
  const text = key ? t(key) : title;
  return (
    <Text
      role="heading"
      // A narrow phone has no room for two words beside four buttons.
      numberOfLines={text.includes(' ') ? 2 : 1}
      style={[styles.title, text.length > 15 && styles.longTitle]}
    >
      {text}
    </Text>
  );
}

interface RightButtonProps {
  icon?: IconName;
  label?: string;
  onPress?: () => void;
  /** Whether a dot may show that an update waits for a restart. */
  mayMarkUpdate: boolean;
}

/** By default, opens the home screen. On the home screen, it opens the settings. */
function RightButton({ icon, label, onPress, mayMarkUpdate }: RightButtonProps) {
  const colors = useTheme();
  // Goes by the route this header is drawn in, and picks the default icon, label and action
  // together, so that they agree.
  const isHome = isHomeRoute(useRoute().name);
  // An update alone doesn't bring the dot. The screen must also be a home screen, with neither a
  // back button nor an icon of its own.
  const hasUpdate = usePendingAppUpdate().state === 'offer';
  return (
    <HeaderButton
      icon={icon ?? (isHome ? 'settings-sharp' : 'home')}
      label={label ?? t(isHome ? 'menu.settings' : 'phase8.home')}
      color={colors.textPrimary}
      onPress={onPress ?? (() => openScreen(isHome ? 'Settings' : headerHomeRoute(isOperator())))}
    >
      {hasUpdate && isHome && mayMarkUpdate ? <Dot color={colors.primary} /> : null}
    </HeaderButton>
  );
}

/**
 * The title's box takes the free width, and `minWidth: 0` lets it shrink below its text's width,
 * so that a long title doesn't push the buttons out.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingHorizontal: Spacing.xs,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    centre: { flex: 1, minWidth: 0, minHeight: 52, justifyContent: 'center', paddingLeft: Spacing.sm },
    title: { ...boldText(18), textTransform: 'uppercase', color: colors.textPrimary },
    longTitle: boldText(14),
    badge: {
      position: 'absolute',
      top: 4,
      right: 2,
      minWidth: 20,
      paddingHorizontal: 4,
      borderRadius: 10,
      overflow: 'hidden',
      ...boldText(12),
      lineHeight: 18,
      paddingTop: 2,
      textAlign: 'center',
      color: colors.bgCard,
      backgroundColor: colors.danger,
    },
  });
