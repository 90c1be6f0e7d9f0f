import { type ReactNode, useContext } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { InlineError } from './InlineError';
import { OpeningGuard } from './TapGuard';
import { Spacing, useTheme } from './theme';

interface Props {
  error?: string | null;
  /** How the buttons are laid out. */
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/**
 * Holds buttons at the bottom of the screen, clear of the phone's edge. A double tap on "Next" leads only one step on, as
 * the next step's buttons stand in the same place.
 */
export function FooterBar({ error, style, children }: Props) {
  const colors = useTheme();
  const paddingBottom = Math.max(useContext(SafeAreaInsetsContext)?.bottom ?? 0, Spacing.md);
  return (
    <View style={{ borderTopWidth: 1, borderTopColor: colors.border, backgroundColor: colors.bgCard }}>
      <InlineError variant="banner" message={error} />
      <View style={[{ gap: Spacing.sm, padding: Spacing.md, paddingBottom }, style]}>
        {children}
        <OpeningGuard />
      </View>
    </View>
  );
}
