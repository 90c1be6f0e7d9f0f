import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { amountText } from '@/core/money';
import { t } from '@/i18n/messages';
import { realAddress } from '@/core/placeholders';
import { workCardStyles } from '../../../cards/cardFrame';
import type { HomeJob } from '../../types';

interface Props {
  job: HomeJob;
  /** The stop's place in the list, from 1. */
  place: number;
  isClosed: boolean;
  currencySymbol: string;
  timeText: string | null;
  onComplete: () => void;
  onUncomplete?: () => void;
  onAskSkip: () => void;
  onOptions: () => void;
  onMap?: () => void;
  onTimeReview?: () => void;
}

/** A route stop's card in all sizes but the smallest. */
export function FullStop({ job, place, isClosed, currencySymbol, timeText, ...on }: Props) {
  const styles = useThemedStyles(makeStyles);
  const isDone = job.status === 'completed';
  return (
    <View style={[workCardStyles.surface, styles.card, isClosed && (isDone ? styles.done : styles.skipped)]}>
      <View style={styles.row}>
        <View style={[styles.mark, isClosed && (isDone ? styles.doneMark : styles.skippedMark)]}>
          {isClosed ? (
            <Icon name={isDone ? 'checkmark' : 'close'} size={20} color={styles.onColor.color} />
          ) : (
            <Text style={styles.place}>{place}</Text>
          )}
        </View>
        <Text numberOfLines={1} style={[styles.name, isClosed && styles.struck]}>
          {job.clientName}
        </Text>
        <Text style={[styles.price, isClosed && styles.struck]}>{amountText(job.price, currencySymbol)}</Text>
      </View>

      <View style={[styles.row, styles.actions]}>
        {isClosed ? (
          <Action icon="arrow-undo" label={t('common.undo')} onPress={on.onUncomplete} />
        ) : (
          <>
            <Action icon="close" label={t('jobCard.overflow.skip')} onPress={on.onAskSkip} />
            <Action isMain icon="checkmark" label={t('term.done')} onPress={on.onComplete} />
          </>
        )}
        <IconButton
          icon="ellipsis-vertical"
          color={styles.label.color}
          label={t('jobCard.cardActions')}
          onPress={on.onOptions}
        />
      </View>

      {realAddress(job.address) ? <Line icon="map-outline" text={job.address} onPress={on.onMap} /> : null}
      {timeText ? <Line icon="time-outline" text={timeText} onPress={on.onTimeReview} /> : null}
    </View>
  );
}

interface ActionProps {
  icon: IconName;
  label: string;
  isMain?: boolean;
  onPress?: () => void;
}

function Action({ icon, label, isMain, onPress }: ActionProps) {
  const styles = useThemedStyles(makeStyles);
  const { color } = isMain ? styles.onColor : styles.label;
  return (
    <Pressable
      role="button"
      aria-label={label}
      disabled={!onPress}
      onPress={onPress}
      style={({ pressed }) => [
        workCardStyles.primaryButton,
        isMain ? styles.main : styles.outlined,
        (pressed || !onPress) && styles.faded,
      ]}
    >
      <Icon name={icon} size={20} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

function Line({ icon, text, onPress }: { icon: IconName; text: string; onPress?: () => void }) {
  const styles = useThemedStyles(makeStyles);
  const { primary, textSecondary } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={text}
      disabled={!onPress}
      onPress={onPress}
      style={[workCardStyles.address, styles.line]}
    >
      <Icon name={icon} size={18} color={primary} />
      <Text numberOfLines={1} style={styles.lineText}>
        {text}
      </Text>
      {onPress ? <Icon name="chevron-forward" size={18} color={textSecondary} /> : null}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: { gap: Spacing.sm, marginBottom: 10, padding: 12, backgroundColor: colors.bgCard },
    done: { backgroundColor: colors.successBg },
    skipped: { backgroundColor: colors.bgSecondary },
    row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
    mark: {
      width: 32,
      height: 32,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.lg,
      backgroundColor: colors.infoBg,
    },
    doneMark: { backgroundColor: colors.success },
    skippedMark: { backgroundColor: colors.textMuted },
    place: { ...boldText(16), color: colors.primaryDark },
    name: { flex: 1, ...boldText(18), color: colors.textPrimary },
    price: { ...boldText(18), color: colors.textPrimary },
    struck: { color: colors.textSecondary, textDecorationLine: 'line-through' },
    actions: { justifyContent: 'flex-end' },
    main: { flex: 1, backgroundColor: colors.successStrong },
    outlined: { borderWidth: 1, borderColor: colors.borderStrong, backgroundColor: colors.bgCard },
    faded: { opacity: 0.5 },
    label: { ...boldText(16), color: colors.textPrimary },
    onColor: { color: colors.white },
    line: { minHeight: 48, backgroundColor: colors.bgCanvas },
    lineText: { flex: 1, ...boldText(14), color: colors.textPrimary },
  });
