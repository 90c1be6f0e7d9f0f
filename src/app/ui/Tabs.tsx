import { Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { t, type TextKey } from '@/i18n/messages';
import { boldText, type ThemePalette, useThemedStyles } from './theme';

interface Props<Tab> {
  tabs: readonly (readonly [tab: Tab, labelKey: TextKey])[];
  selected: Tab;
  onSelect: (tab: Tab) => void;
  /** Layout only, such as a margin. */
  style?: StyleProp<ViewStyle>;
}

export function Tabs<Tab extends string>({ tabs, selected, onSelect, style }: Props<Tab>) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="tablist" style={[styles.row, style]}>
      {tabs.map(([tab, labelKey]) => (
        <Pressable
          key={tab}
          role="tab"
          aria-selected={tab === selected}
          onPress={() => onSelect(tab)}
          style={[styles.tab, tab === selected && styles.selected]}
        >
          <Text style={[styles.label, tab === selected && styles.selectedLabel]}>{t(labelKey)}</Text>
        </Pressable>
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row' },
    tab: {
      flex: 1,
      minHeight: 48,
      alignItems: 'center',
      justifyContent: 'center',
      borderBottomWidth: 2,
      borderBottomColor: colors.border,
    },
    selected: { borderBottomColor: colors.textPrimary },
    label: { ...boldText(16), color: colors.textSecondary },
    selectedLabel: { color: colors.textPrimary },
  });
