import { Pressable, StyleSheet, Text, View } from 'react-native';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { HomeScope } from '../scope';
import type { HomeView } from '../types';

const VIEWS = [
  ['run', 'phase8.run'],
  ['crew', 'phase8.byCrew'],
] as const;

interface Props {
  scope: HomeScope;
  view: HomeView;
  onChange: (view: HomeView) => void;
}

/** Between the day's run and the day by person, for a business with crew. */
export function ViewSwitch({ scope, view, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  if (!scope.data.crewIds.size) return null;
  return (
    <View role="tablist" style={styles.row}>
      {VIEWS.map(([each, labelKey]) => (
        <Pressable
          key={each}
          role="tab"
          aria-selected={each === view}
          onPress={() => onChange(each)}
          style={[styles.tab, each === view && styles.selected]}
        >
          <Text style={[styles.label, each === view && styles.selectedLabel]}>{t(labelKey)}</Text>
        </Pressable>
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', marginHorizontal: Spacing.md },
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
