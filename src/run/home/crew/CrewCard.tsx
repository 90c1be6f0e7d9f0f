import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { getCachedBusinessId, isOffice } from '@/core/identity';
import { wholeAmount } from '@/core/money';
import { t } from '@/i18n/messages';
import { ProgressTrack } from '../ui/ProgressTrack';
import type { CrewCardRow } from '@/hours/crewRows';

interface Props {
  row: CrewCardRow;
  showsMoney: boolean;
  onSelect: () => void;
  onAssign?: () => void;
}

/** How far a person is with their day. */
export function CrewCard({ row, showsMoney, onSelect, onAssign }: Props) {
  const { id, name, done, total, pending } = row;
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const isComplete = total > 0 && done === total;
  const needsSomebody = id === null && pending > 0;
  const assignColor = needsSomebody ? colors.warningText : colors.primary;
  return (
    <View
      testID={`crew-card-${id ?? 'unassigned'}`}
      style={[styles.card, needsSomebody && styles.warningCard]}
    >
      <Pressable
        role="button"
        onPress={onSelect}
        style={({ pressed }) => [styles.body, pressed && styles.pressed]}
      >
        <View style={styles.line}>
          <View
            style={[styles.dot, { backgroundColor: id ? (row.color ?? styles.name.color) : colors.warning }]}
          />
          <Text numberOfLines={2} style={styles.name}>
            {id && id === getCachedBusinessId() && !isOffice() ? `${name} ${t('phaseB3.you')}` : name}
          </Text>
          {isComplete ? <Icon name="checkmark-circle" size={22} color={colors.success} /> : null}
          <Icon name="chevron-forward" size={20} color={colors.textSecondary} />
        </View>
        <Badges row={row} />
        <View style={styles.line}>
          <ProgressTrack done={done} total={total} color={isComplete ? colors.success : colors.primary} />
        </View>
        <Hours row={row} />
        {showsMoney ? <Money row={row} /> : null}
      </Pressable>
      {pending > 0 && onAssign ? (
        <Pressable
          role="button"
          onPress={onAssign}
          style={({ pressed }) => [
            styles.assign,
            needsSomebody && styles.warningCard,
            pressed && styles.pressed,
          ]}
        >
          <Icon name="people-outline" size={20} color={assignColor} />
          <Text style={[styles.figure, { color: assignColor }]}>{t('assignJobs.cardButton')}</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

type Part = Pick<Props, 'row'>;

function Badges({ row: { done, pendingDisplay, skipped } }: Part) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.line, styles.wrapping]}>
      <Text style={[styles.badge, styles.done]}>{t('phaseB3.doneCount', { count: done })}</Text>
      {pendingDisplay ? (
        <Text style={[styles.badge, toneColors(colors, 'primary')]}>
          {t('phaseB3.pendingCount', { count: pendingDisplay })}
        </Text>
      ) : null}
      {skipped ? (
        <Text style={[styles.badge, styles.skipped]}>{t('phaseB3.skippedCount', { count: skipped })}</Text>
      ) : null}
    </View>
  );
}

function Hours({ row: { shiftHours, live, derived } }: Part) {
  const styles = useThemedStyles(makeStyles);
  if (shiftHours === null) return null;
  return (
    <View style={styles.line}>
      {live ? <View testID="crew-clocked-on" style={styles.live} /> : null}
      <Text style={styles.hours}>
        {t('phase8.hours', { count: shiftHours.toFixed(1) })}
        {derived ? t('admin.fromJobTimes') : ''}
      </Text>
    </View>
  );
}

function Money({ row: { earned, margin } }: Part) {
  const styles = useThemedStyles(makeStyles);
  const amount = (value: number) => ({ amount: wholeAmount(value) });
  return (
    <View style={[styles.line, styles.wrapping, styles.apart]}>
      <Text style={styles.figure}>{t('phase8.earned', amount(earned))}</Text>
      {margin === null ? null : (
        <Text style={[styles.figure, margin < 0 ? styles.loss : styles.gain]}>
          {t('admin.margin', amount(margin))}
        </Text>
      )}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.lg,
      overflow: 'hidden',
      backgroundColor: colors.bgCard,
    },
    warningCard: { borderColor: colors.warning, backgroundColor: colors.warningBg },
    body: { gap: 10, padding: Spacing.md },
    pressed: { opacity: 0.7 },
    line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    wrapping: { flexWrap: 'wrap' },
    apart: { justifyContent: 'space-between' },
    dot: { width: 14, height: 14, borderRadius: 7 },
    name: { flex: 1, ...boldText(19), color: colors.textPrimary },
    badge: {
      ...boldText(14),
      paddingHorizontal: Spacing.sm,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.sm,
      overflow: 'hidden',
    },
    done: toneColors(colors, 'success'),
    skipped: { color: colors.textSecondary, backgroundColor: colors.bgSecondary },
    live: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.success },
    hours: { flex: 1, fontSize: 15, lineHeight: 20, color: colors.textSecondary },
    figure: { ...boldText(16), color: colors.textPrimary },
    gain: { color: colors.successText },
    loss: { color: colors.danger },
    assign: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      borderTopWidth: 1,
      borderColor: colors.border,
    },
  });
