import { Radius, Spacing, type ThemePalette } from './theme';

/** Like `cardStyle`, without a gap. */
export const panel = (colors: ThemePalette) => ({
  padding: Spacing.md,
  borderWidth: 1,
  borderColor: colors.border,
  borderRadius: Radius.md,
  backgroundColor: colors.bgCard,
});
