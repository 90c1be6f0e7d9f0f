import { boldText, type ThemePalette, useThemedStyles } from './theme';

/** The app's usual texts. Style sheets can add to them: `{ ...textStyles(colors).hint, flex: 1 }`. */
export const textStyles = (colors: ThemePalette) => ({
  /** Of a screen or a step. */
  heading: { ...boldText(20), color: colors.textPrimary },
  /** Of a sheet or a card. */
  title: { ...boldText(18), color: colors.textPrimary },
  /** Of a field, a row or a section; also the value beside it. */
  label: { ...boldText(16), color: colors.textPrimary },
  body: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
  /** Sentences that matter less, such as "nothing here yet". */
  quiet: { fontSize: 16, lineHeight: 22, color: colors.textSecondary },
  /** The small print that explains a field or a choice. */
  hint: { fontSize: 14, lineHeight: 19, color: colors.textSecondary },
});

/** For texts that need nothing of their own: `<Text style={texts.hint}>`. */
export const useTextStyles = () => useThemedStyles(textStyles);
