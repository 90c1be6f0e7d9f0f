import type { ReactNode } from 'react';
import { Animated, Pressable, StyleSheet, Text, View } from 'react-native';
import { useNeedsYou } from '@/app/attention/needsYou';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useWiggle } from '@/app/ui/useWiggle';
import { t } from '@/i18n/messages';
import type { WorkspaceTab } from '../useWorkspace';

interface Props {
  selected: WorkspaceTab;
  hasPayments: boolean;
  /** A bank must be linked again, or fails to sync. */
  hasBrokenBank: boolean;
  onSelect: (tab: WorkspaceTab) => void;
}

/** While the invoices tab is selected, the payments tab wiggles if the bank feed may need the owner. */
export function WorkspaceTabs({ selected, hasPayments, hasBrokenBank, onSelect }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { bank, bankBroken, bankUnknown } = useNeedsYou().counts;
  const rotate = useWiggle(hasPayments && selected === 'invoices' && bank + bankBroken + bankUnknown > 0);

  const tab = (name: WorkspaceTab, content: ReactNode) => (
    <Pressable
      role="tab"
      aria-selected={name === selected}
      onPress={() => onSelect(name)}
      style={[styles.tab, name === selected && styles.selected]}
    >
      {content}
    </Pressable>
  );
  const labelStyle = (name: WorkspaceTab) => [styles.label, name === selected && styles.selectedLabel];

  return (
    <View role="tablist" style={styles.row}>
      {tab('invoices', <Text style={labelStyle('invoices')}>{t('phase7.invoices')}</Text>)}
      {hasPayments
        ? tab(
            'payments',
            <>
              <Animated.View style={{ transform: [{ rotate }] }}>
                <Text style={labelStyle('payments')}>{t('phase7.payments')}</Text>
              </Animated.View>
              {hasBrokenBank || bank > 0 ? (
                <Text style={[styles.badge, hasBrokenBank && styles.brokenBadge]}>
                  {hasBrokenBank ? '!' : countText(bank)}
                </Text>
              ) : null}
            </>,
          )
        : null}
    </View>
  );
}

const countText = (count: number) => (count > 99 ? t('phase10.ninetyNinePlus') : count);

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    tab: {
      flex: 1,
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    selected: { backgroundColor: colors.textPrimary },
    label: { ...boldText(16), color: colors.textPrimary },
    selectedLabel: { color: colors.bgCard },
    badge: {
      minWidth: 22,
      paddingHorizontal: 6,
      borderRadius: 11,
      overflow: 'hidden',
      ...boldText(13),
      lineHeight: 22,
      textAlign: 'center',
      color: 'black',
      backgroundColor: colors.warning,
    },
    brokenBadge: { color: 'white', backgroundColor: colors.danger },
  });
