/*
 * Draws a list of skipped visits piece by piece: a heading for a day, and a row that sets a tick
 * box beside the card it is given. The row holds no state: a tap only reports the job's id, and
 * the box changes once the parent passes a new `selected`.
 */
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { shortDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import type { HomeJob } from '../types';

/** "TUE 4 MAR", above the first skipped visit of that day. */
export function SkippedDayHeader({ day }: { day: string }) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  return (
    <Text role="heading" style={styles.day}>
      {shortDay(day).toUpperCase()}
    </Text>
  );
}

interface RowProps {
  job: Pick<HomeJob, 'id' | 'clientName' | 'scheduled_date'>;
  selected: boolean;
  onToggle: (jobId: string) => void;
  /** The visit's card. */
  children: ReactNode;
}

/**
 * The icon alone tells a screen reader nothing, so the role, the checked state and the label carry
 * it. The day in the label tells two visits of one client apart.
 */
export function SkippedRow({ job, selected, onToggle, children }: RowProps) {
  const { primary, textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.row}>
      <Pressable
        role="checkbox"
        aria-checked={selected}
        aria-label={
          job.scheduled_date ? `${job.clientName}, ${shortDay(job.scheduled_date)}` : job.clientName
        }
        onPress={() => onToggle(job.id)}
        style={styles.box}
      >
        <Icon
          name={selected ? 'checkbox' : 'square-outline'}
          size={26}
          color={selected ? primary : textSecondary}
        />
      </Pressable>
      <View style={styles.card}>{children}</View>
    </View>
  );
}

/**
 * Of the box's 48 points of width, 12 lie in the margin, so it takes 36 from the card.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    day: { ...boldText(13), marginVertical: Spacing.sm, letterSpacing: 0.5, color: colors.textSecondary },
    row: { flexDirection: 'row' },
    // As high as the card. It reaches into the list's margin, to leave the card more width.
    box: { width: 48, minHeight: 48, marginLeft: -12, paddingTop: Spacing.md, alignItems: 'center' },
    card: { flex: 1, minWidth: 0 },
  });
