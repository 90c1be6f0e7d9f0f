/*
 * Draws a member's round avatar, with the icon telling the role and the colour telling whose it
 * is, unless the member is an admin or inactive.
 */
import { Avatar } from '@/app/ui/Avatar';
import { Icon, type IconName } from '@/app/ui/Icon';
import { useTheme } from '@/app/ui/theme';
import { CREW_COLOR_FALLBACK, normalizeHex } from '@/run/cards/crewColors';
import type { BusinessMember } from '../teamData';

/**
 * Typed by role, so a new role won't compile until it has an icon.
 */
const ICONS: Record<BusinessMember['role'], IconName> = {
  admin: 'shield',
  office: 'briefcase',
  operator: 'person',
};

interface Props {
  member: Pick<BusinessMember, 'role' | 'color' | 'is_active'>;
}

export function MemberAvatar({ member: { role, color, is_active } }: Props) {
  const { primaryDark, textDisabled, textSecondary, white } = useTheme();
  // An admin gets the theme's colour even if another one is stored.
  const own = role === 'admin' ? primaryDark : (normalizeHex(color) ?? CREW_COLOR_FALLBACK);
  return (
    <Avatar color={is_active ? own : textDisabled} size={44}>
      <Icon name={ICONS[role]} size={22} color={is_active ? white : textSecondary} />
    </Avatar>
  );
}
