import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { tPlural } from '@/i18n/messages';
import type { ReviewedDay } from '../../day/useReviewedDay';
import { JobRow, type JobRowActions } from './JobRow';

interface Props {
  group: ReviewedDay['views']['groups'][number];
  actions: JobRowActions;
}

/** What one member has finished. */
export function OperatorGroup({ group: { name, jobs, total, count }, actions }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <View style={styles.header}>
        <Icon name="person-outline" size={20} color={styles.name.color} />
        <Text role="heading" style={styles.name}>
          {name}
        </Text>
        <View style={styles.figures}>
          <Text style={styles.count}>{tPlural('dayClosure.completedJobs', count)}</Text>
          <Text style={styles.total}>{wholeAmount(total)}</Text>
        </View>
      </View>
      {jobs.map((row) => (
        <JobRow key={row.id} row={row} actions={actions} />
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      overflow: 'hidden',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      padding: Spacing.md,
      paddingBottom: Spacing.sm,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    name: { ...textStyles(colors).title, flex: 1 },
    figures: { alignItems: 'flex-end' },
    count: textStyles(colors).hint,
    total: textStyles(colors).label,
  });
