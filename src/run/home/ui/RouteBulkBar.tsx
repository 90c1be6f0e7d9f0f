import { useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ProgressTrack } from './ProgressTrack';

interface Props {
  pendingCount: number;
  completedCount: number;
  totalCount: number;
  onMarkAllDone: () => void;
  onUndoAll: () => void;
  onMove?: () => void;
}

// Shown in English in every language.
const WORDS = { done: 'done', markAll: 'MARK ALL DONE', undoAll: 'UNDO ALL' };

/** At the foot of the run: actions for all its route stops. */
export function RouteBulkBar(props: Props) {
  const { pendingCount, completedCount, totalCount, onMarkAllDone, onUndoAll, onMove } = props;
  const styles = useThemedStyles(makeStyles);
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  if (!totalCount) return null;
  return (
    <View style={[styles.bar, { paddingBottom: bottomInset + Spacing.sm }]}>
      <View style={styles.line}>
        <Text style={styles.progress}>{`${completedCount}/${totalCount} ${WORDS.done}`}</Text>
        <ProgressTrack done={completedCount} total={totalCount} />
      </View>
      {pendingCount ? (
        <View style={styles.line}>
          <Button label={WORDS.markAll} icon="checkmark-done" onPress={onMarkAllDone} style={styles.wide} />
          {onMove ? (
            <Button
              variant="quiet"
              label={t('phaseM1.moveShort')}
              icon="calendar-outline"
              onPress={onMove}
              testID="route-bulk-move"
            />
          ) : null}
        </View>
      ) : (
        <Button variant="warning" label={WORDS.undoAll} icon="arrow-undo" onPress={onUndoAll} />
      )}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: {
      gap: 6,
      paddingTop: Spacing.sm,
      paddingHorizontal: Spacing.md,
      borderTopWidth: 1,
      borderTopColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    progress: { ...boldText(15), color: colors.textPrimary },
    wide: { flex: 1 },
  });
