import { Colors, type ThemePalette } from '@/app/ui/theme';
import { workCardForeground } from './cardFrame';
import type { CardState, CardStatus, CardTone } from './cardStatus';

type Role = keyof ThemePalette;

/** A state without a stripe colour takes the colour of its badge. */
const LOOKS: Record<CardState, [background: Role, stripe?: Role]> = {
  paid: ['successBg'],
  prepaid: ['successBg'],
  no_invoice: ['successBg'],
  quote_accepted: ['successBg'],
  quote_booked: ['successBg'],
  agreement_active: ['successBg'],
  agreement_book: ['successBg'],
  invoiced: ['infoBg'],
  processing: ['infoBg'],
  created: ['dangerBg', 'danger'],
  voided: ['dangerBg', 'danger'],
  refunded: ['dangerBg', 'danger'],
  disputed: ['dangerBg', 'danger'],
  owed: ['dangerBg'],
  failed: ['dangerBg'],
  pending: ['warningBg', 'warningText'],
  skipped: ['warningBg'],
  to_invoice: ['warningBg'],
  refund_pending: ['warningBg'],
  on_site: ['bgCard'],
  agreement_ended: ['bgCard'],
};

export function cardColors({ state, badgeColor }: CardStatus, colors: ThemePalette) {
  const [background, stripe] = LOOKS[state];
  const edge = stripe ? colors[stripe] : badgeColor;
  // An expired quote is pending too, but its badge must stand out.
  const isExpired = state === 'pending' && badgeColor === Colors.danger;
  return { background: colors[background], stripe: edge, badge: isExpired ? colors.danger : edge };
}

/** A colour that is legible on a card. */
export const buttonColor = (tone: CardTone, colors: ThemePalette): string =>
  ({
    green: colors.successStrong,
    blue: colors.primary,
    amber: colors.warningText,
    danger: colors.danger,
    stripe: colors.stripe,
  })[tone];

export function buttonColors({ primary, primaryTone, primaryOutline }: CardStatus, colors: ThemePalette) {
  const color = buttonColor(primaryTone ?? (primary === 'done' ? 'green' : 'blue'), colors);
  return primaryOutline
    ? { color, surface: { backgroundColor: colors.bgCard, borderWidth: 1.5, borderColor: color } }
    : { color: workCardForeground(color), surface: { backgroundColor: color } };
}
