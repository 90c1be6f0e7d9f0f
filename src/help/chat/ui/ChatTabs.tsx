import { Pressable, StyleSheet, Text, View } from 'react-native';
import { boldText, Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { HelpTab } from '@/app/help/help';

const TABS = [
  ['assistant', 'support.tabAssistant'],
  ['human', 'support.tabSupport'],
] as const;

interface Props {
  selected: HelpTab;
  /** A reply of our support people waits. */
  hasReply: boolean;
  onSelect: (tab: HelpTab) => void;
}

export function ChatTabs({ selected, hasReply, onSelect }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="tablist" style={styles.bar}>
      {TABS.map(([tab, labelKey]) => {
        const isSelected = tab === selected;
        const isNews = tab === 'human' && hasReply && !isSelected;
        return (
          <Pressable
            key={tab}
            role="tab"
            aria-selected={isSelected}
            aria-label={isNews ? `${t(labelKey)}, ${t('support.tabUnread')}` : t(labelKey)}
            onPress={() => onSelect(tab)}
            style={[styles.tab, isSelected && styles.selected]}
          >
            <Text style={[styles.label, isSelected && styles.selectedLabel]}>{t(labelKey)}</Text>
            {isNews ? <View style={styles.dot} /> : null}
          </Pressable>
        );
      })}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: {
      flexDirection: 'row',
      marginTop: Spacing.sm,
      marginHorizontal: Spacing.md,
      padding: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    tab: {
      flex: 1,
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      borderRadius: Radius.sm,
    },
    selected: { ...Shadows.card, backgroundColor: colors.bgCard },
    label: { ...boldText(16), color: colors.textSecondary },
    selectedLabel: { color: colors.textPrimary },
    dot: { width: 9, height: 9, borderRadius: 5, backgroundColor: colors.primary },
  });
