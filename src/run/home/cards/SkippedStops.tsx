/*
 * Lists skipped stops, each with its client's name, the reason and an undo button. It keeps no
 * state of its own: `onUndo` gets the stop's id, and the row stays until the host passes `stops`
 * without it.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { skipReasonLabel } from '../../cards/cardStatus';
import type { HomeJob } from '../types';
import { SectionHeading } from './ui/SectionHeading';

/** The skipped route stops, below the pending jobs. The undo button makes a stop pending again. */
export function SkippedStops({ stops, onUndo }: { stops: readonly HomeJob[]; onUndo: (id: string) => void }) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  // This comes after the hooks, which React needs in the same order in each render, also when the
  // last stop is undone and the list becomes empty.
  if (!stops.length) return null;
  // A stop with a null or empty reason shows the general word for skipped. The undo label includes
  // the client's name, as the icon alone would sound the same in each row.
  return (
    <View>
      <SectionHeading title={`${t('term.skipped')} (${stops.length})`} />
      {stops.map(({ id, clientName, skip_reason }) => (
        <View key={id} style={styles.row}>
          <Icon name="close-circle" size={24} color={colors.textMuted} />
          <View style={styles.texts}>
            <Text numberOfLines={1} style={styles.name}>
              {clientName}
            </Text>
            <Text style={styles.reason}>
              {skip_reason ? skipReasonLabel(skip_reason) : t('term.skipped')}
            </Text>
          </View>
          <IconButton
            icon="arrow-undo"
            color={colors.primary}
            label={`${t('common.undo')}, ${clientName}`}
            hitSlop={8}
            onPress={() => onUndo(id)}
          />
        </View>
      ))}
    </View>
  );
}

/**
 * `texts` takes the width left between the icon and the button, so a long name is cut to one line
 * and doesn't push the button out.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      marginBottom: Spacing.sm,
      paddingHorizontal: 12,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    texts: { flex: 1 },
    name: { ...boldText(16), color: colors.textPrimary },
    reason: { ...boldText(14), color: colors.textSecondary },
  });
