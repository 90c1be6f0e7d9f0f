import type { ThemePalette } from '@/app/ui/theme';
import { successText, toneColors } from '@/app/ui/tones';

export type PaymentTone = 'success' | 'warning' | 'danger';

export const paymentColors = (colors: ThemePalette, tone: PaymentTone) =>
  tone === 'success'
    ? { color: successText(colors), backgroundColor: colors.successBg }
    : toneColors(colors, tone);
