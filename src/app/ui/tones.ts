import type { ThemePalette } from './theme';

export type Tone = 'danger' | 'warning' | 'primary' | 'success' | 'quiet';

export const toneColors = (colors: ThemePalette, tone: Tone): { color: string; backgroundColor: string } =>
  ({
    danger: { color: colors.dangerText, backgroundColor: colors.dangerBg },
    warning: { color: colors.warningText, backgroundColor: colors.warningBg },
    primary: { color: colors.primary, backgroundColor: colors.infoBg },
    success: { color: colors.successText, backgroundColor: colors.successBg },
    quiet: { color: colors.textSecondary, backgroundColor: colors.bgSecondary },
  })[tone];
