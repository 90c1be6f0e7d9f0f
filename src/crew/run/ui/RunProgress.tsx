import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ProgressTrack } from '@/run/home/ui/ProgressTrack';
import { type CrewJobRow, progressOf } from '../crewJob';

interface Props {
  jobs: readonly CrewJobRow[];
  /** How many jobs others have done today; null where that isn't shown. */
  othersDone: number | null;
}

export function RunProgress({ jobs, othersDone }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { done, skipped, total } = progressOf(jobs);
  return (
    <View style={styles.progress}>
      <View style={styles.line}>
        <Text style={styles.done}>
          {t('crew.progressDone', { done, total })}
          {skipped ? t('crew.progressSkipped', { count: skipped }) : null}
        </Text>
        {othersDone === null ? null : (
          <Text style={styles.team}>{t('crew.youTeam', { done, team: done + othersDone })}</Text>
        )}
      </View>
      <View style={styles.line}>
        <ProgressTrack done={done + skipped} total={total} />
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const texts = textStyles(colors);
  return StyleSheet.create({
    progress: { gap: Spacing.sm, marginHorizontal: Spacing.md, marginBottom: Spacing.md },
    line: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: Spacing.md },
    done: texts.label,
    team: { ...texts.label, color: colors.textSecondary },
  });
};
