import { Colors, type ThemePalette } from '@/app/ui/theme';
import type { CardState, CardStatus, CardTone } from './cardStatus';

type Role = keyof ThemePalette;

/** Without a stripe of its own, a state takes the colour of its badge. */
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
  skipped: ['warningBg', 'warningText'],
  to_invoice: ['warningBg', 'warningText'],
  refund_pending: ['warningBg', 'warningText'],
  on_site: ['bgCard'],
  agreement_ended: ['bgCard'],
};

export function cardColors({ state, badgeColor }: CardStatus, colors: ThemePalette) {
  const [background, stripe] = LOOKS[state];
  const edge = stripe ? colors[stripe] : badgeColor;
  // An expired quote is still a pending one, but its badge must stand out among them.
  const isExpired = state === 'pending' && badgeColor === Colors.danger;
  return { background: colors[background], stripe: edge, badge: isExpired ? colors.danger : edge };
}

const TONES: Record<CardTone, Role> = {
  green: 'success',
  blue: 'primary',
  amber: 'warning',
  danger: 'danger',
  stripe: 'stripe',
};

export function buttonColors({ primary, primaryTone, primaryOutline }: CardStatus, colors: ThemePalette) {
  const tone = primaryTone ?? (primary === 'done' ? 'green' : 'blue');
  if (!primaryOutline) return { color: colors.white, surface: { backgroundColor: colors[TONES[tone]] } };
  // Amber can't be read on white.
  const color = colors[tone === 'amber' ? 'warningText' : TONES[tone]];
  return { color, surface: { backgroundColor: colors.bgCard, borderWidth: 1.5, borderColor: color } };
}
