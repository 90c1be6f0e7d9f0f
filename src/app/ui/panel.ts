import { Radius, Spacing, type ThemePalette } from './theme';

/** The style of the page's own cards. */
export const panel = (colors: ThemePalette) => ({
  padding: Spacing.md,
  borderWidth: 1,
  borderColor: colors.border,
  borderRadius: Radius.md,
  backgroundColor: colors.bgCard,
});
