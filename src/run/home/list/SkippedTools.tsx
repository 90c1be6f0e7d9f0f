import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { Deleting } from '../deleting/useDeleting';
import { selectedSkippedJobs } from '../skippedWindow';

/** Selects and deletes skipped visits. Ticks on visits that aren't listed are ignored. */
export function SkippedTools({ deleting }: { deleting: Deleting }) {
  const { visibleSkipped, selectedSkippedIds, setSelectedSkippedIds } = deleting;
  const styles = useThemedStyles(makeStyles);
  const selectedCount = selectedSkippedJobs(visibleSkipped, selectedSkippedIds).length;
  const areAllSelected = selectedCount === visibleSkipped.length;
  const toggleAll = () =>
    setSelectedSkippedIds(new Set(areAllSelected ? [] : visibleSkipped.map(({ id }) => id)));
  return (
    <View style={styles.tools}>
      <Text style={styles.period}>{t('phase3.last30Days')}</Text>
      {visibleSkipped.length ? (
        <View style={styles.row}>
          <LinkButton
            label={t(areAllSelected ? 'home.clearSelection' : 'home.selectAllSkipped')}
            onPress={toggleAll}
          />
          {selectedCount ? (
            <Button
              variant="danger"
              label={t('home.deleteSelectedSkipped', { count: selectedCount })}
              busy={deleting.skippedDeleteBusy}
              onPress={deleting.deleteSelectedSkipped}
              style={styles.delete}
            />
          ) : null}
        </View>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    tools: { paddingHorizontal: Spacing.md, paddingTop: Spacing.xs },
    period: { ...boldText(14), color: colors.textSecondary },
    row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: Spacing.sm },
    delete: { flexShrink: 1 },
  });
