import { Radius, Spacing, type ThemePalette } from './theme';

/** The white box in which the page's own cards stand. */
export const panel = (colors: ThemePalette) => ({
  padding: Spacing.md,
  borderWidth: 1,
  borderColor: colors.border,
  borderRadius: Radius.md,
  backgroundColor: colors.bgCard,
});
