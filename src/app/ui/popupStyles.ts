import type { ViewStyle } from 'react-native';
import { Radius, Shadows, Spacing, type ThemePalette } from './theme';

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
