import type { ViewStyle } from 'react-native';
import { Radius, Shadows, Spacing, type ThemePalette } from './theme';

/** A card in the middle of the screen, and the darkened screen behind it. */
export const popupStyles = (colors: ThemePalette) =>
  ({
    backdrop: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      padding: Spacing.md,
      backgroundColor: 'rgba(0, 0, 0, 0.48)',
    },
    card: {
      ...Shadows.floating,
      width: '100%',
      maxWidth: 420,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
    },
  }) satisfies Record<string, ViewStyle>;
