import { dark, type ThemePalette } from './theme';

/** How much something matters. */
export type Tone = 'danger' | 'warning' | 'primary';

/** A tone's text and what lies behind it. */
export function toneColors(colors: ThemePalette, tone: Tone): { color: string; backgroundColor: string } {
  if (tone === 'danger') return { color: colors.danger, backgroundColor: colors.dangerBg };
  if (tone === 'warning') return { color: colors.warningText, backgroundColor: colors.warningBg };
  return { color: colors.primary, backgroundColor: colors.infoBg };
}

/** For good news. The strong green can't be read on dark surfaces, nor the usual one on light ones. */
export const successText = (colors: ThemePalette): string =>
  colors === dark ? colors.success : colors.successStrong;
