/*
 * Draws one member in the team list: avatar, name, a line with role, label and rate, and a badge
 * if inactive. The same content goes into a plain view for an admin and into a button for everyone
 * else. Pressing the button hands the whole member to onOpen, and the row keeps no state of its
 * own.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { currencySymbol } from '@/core/money';
import { t } from '@/i18n/messages';
import type { BusinessMember } from '../teamData';
import { MemberAvatar } from './MemberAvatar';

/**
 * The words shown are one step off from the stored roles: 'admin' is shown as the owner and
 * 'office' as the admin. Compare against the stored role in code, not against the label.
 */
const ROLES = { admin: 'team.roleOwner', office: 'team.roleAdmin', operator: 'term.crew' } as const;

/** Such as "Crew - North side · $30/hr". */
function roleLine({ role, team_label, hourly_rate }: BusinessMember): string {
  // An empty label is dropped together with its dash, so a member with neither label nor rate gets
  // the role alone.
  const label = team_label ? ` - ${team_label}` : '';
  const rate = { symbol: currencySymbol(), rate: hourly_rate ?? '' };
  // Only null hides the rate. A rate of 0 is still shown, because it was set on purpose and
  // differs from having none.
  return t(ROLES[role]) + label + (hourly_rate === null ? '' : ` · ${t('team.ratePerHour', rate)}`);
}

interface Props {
  member: BusinessMember;
  onOpen: (member: BusinessMember) => void;
}

/** The owner's own row can't be opened. */
export function MemberRow({ member, onOpen }: Props) {
  const { role, display_name, is_active } = member;
  const styles = useThemedStyles(makeStyles);
  const content = (
    <>
      <MemberAvatar member={member} />
      <View style={styles.words}>
        <Text style={[styles.name, !is_active && styles.muted]}>{display_name}</Text>
        <Text style={styles.role}>{roleLine(member)}</Text>
      </View>
      {is_active ? null : <Text style={styles.badge}>{t('team.inactiveBadge')}</Text>}
    </>
  );
  // Without the Pressable there is no button role, press effect or chevron, so the row doesn't
  // look as if it could be opened.
  if (role === 'admin') return <View style={styles.row}>{content}</View>;
  return (
    <Pressable
      role="button"
      onPress={() => onOpen(member)}
      style={({ pressed }) => [styles.row, !is_active && styles.inactive, pressed && styles.pressed]}
    >
      {content}
      <Icon name="chevron-forward" size={22} color={styles.muted.color} />
    </Pressable>
  );
}

/**
 * Later styles win in the rows' style arrays, so inactive replaces the background that row sets.
 * The badge uses bgCard to stand out against that fainter background, and it needs overflow
 * 'hidden' because iOS doesn't otherwise round the corners of a Text.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 72,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm + Spacing.xs,
      padding: Spacing.sm + Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    // Fainter than the others, but its words can still be read in the sun.
    inactive: { backgroundColor: colors.bgSecondary },
    pressed: { opacity: 0.5 },
    words: { flex: 1, gap: 2 },
    name: textStyles(colors).label,
    muted: { color: colors.textSecondary },
    role: textStyles(colors).hint,
    badge: {
      ...boldText(12),
      paddingHorizontal: Spacing.sm,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.sm,
      overflow: 'hidden',
      color: colors.textSecondary,
      backgroundColor: colors.bgCard,
    },
  });
