import { Pressable, StyleSheet, Text, View } from 'react-native';
import { toast } from '@/core/dialogs';
import { Icon } from '@/app/ui/Icon';
import {
  boldText,
  Radius,
  Shadows,
  Spacing,
  type ThemePalette,
  useTheme,
  useThemedStyles,
} from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { shortMemberName } from '@/i18n/names';
import { clockTime } from '@/i18n/dates';
import { CREW_COLOR_FALLBACK, normalizeHex } from '../../../cards/crewColors';
import type { ReorderJob } from '../reorderDraft';
import { HANDLE_STYLE, type RowDrag } from './DragList';

interface Props extends RowDrag {
  job: ReorderJob;
  lock: string | null;
  showsCrew: boolean;
  isOffline: boolean;
  /** Without it the row has no lock button. */
  onLock?: () => void;
}

const nameOf = ({ clientId, clientName, service_type }: ReorderJob): string =>
  clientId ? clientName || t('invoices.unknownClient') : service_type || t('home.reorderBlockBreak');

export function ReorderRow(props: Props) {
  const { job, place, isDragged, lock, onLock } = props;
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const name = nameOf(job);
  const time = lock && clockTime(lock);
  return (
    <View style={[styles.row, isDragged && styles.dragged]}>
      <Text style={styles.place}>{place + 1}</Text>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={styles.name}>
          {name}
          <Text style={styles.service}> • {job.service_type || '—'}</Text>
        </Text>
        {job.address ? (
          <Text numberOfLines={1} style={styles.small}>
            {job.address}
          </Text>
        ) : null}
        <Details job={job} time={time} showsCrew={props.showsCrew} />
      </View>
      {onLock ? (
        <Pressable
          role="button"
          testID={`reorder-lock-${job.id}`}
          aria-label={time ? t('lockJobs.rowUnlock', { name, time }) : t('lockJobs.rowLock', { name })}
          onPress={onLock}
          style={styles.control}
        >
          <View style={[styles.circle, !!lock && styles.tinted]}>
            <Icon
              name={lock ? 'lock-closed' : 'lock-open-outline'}
              size={20}
              color={lock ? colors.warningText : colors.textSecondary}
            />
          </View>
        </Pressable>
      ) : null}
      <Handle {...props} />
    </View>
  );
}

function Details({ job, time, showsCrew }: { job: ReorderJob; time: string | null; showsCrew: boolean }) {
  const styles = useThemedStyles(makeStyles);
  const person = showsCrew ? shortMemberName(job.assigned_to_name) : '';
  if (!time && !job.calculated_window && !person) return null;
  return (
    <View style={styles.details}>
      {time ? (
        <View testID={`reorder-locked-${job.id}`} style={[styles.chip, styles.badge, styles.tinted]}>
          <Icon name="lock-closed" size={12} color={styles.locked.color} />
          <Text style={styles.locked}>{t('manualTime.lockedAt', { time })}</Text>
        </View>
      ) : null}
      {!time && job.calculated_window ? <Text style={styles.window}>{job.calculated_window}</Text> : null}
      {person ? (
        <View style={styles.chip}>
          <View
            style={[
              styles.dot,
              { backgroundColor: normalizeHex(job.assigned_to_color) ?? CREW_COLOR_FALLBACK },
            ]}
          />
          <Text style={styles.small}>{person}</Text>
        </View>
      ) : null}
    </View>
  );
}

function Handle({ job, lock, isOffline, handle }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const named = {
    role: 'button',
    testID: `reorder-drag-${job.id}`,
    'aria-label': t('runHeader.dragJob', { name: nameOf(job) }),
  } as const;
  if (!lock && !isOffline) {
    return (
      <View {...named} {...handle} accessible style={[styles.control, HANDLE_STYLE]}>
        <Icon name="reorder-three" size={28} color={colors.textSecondary} />
      </View>
    );
  }
  const refusal = t('lockJobs.lockedNoDrag');
  return (
    <Pressable
      {...named}
      accessibilityHint={isOffline ? undefined : refusal}
      disabled={isOffline}
      onPress={() => toast(refusal)}
      style={styles.control}
    >
      <Icon name="reorder-three" size={28} color={colors.textDisabled} />
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      marginHorizontal: 12,
      marginVertical: Spacing.xs,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    dragged: { ...Shadows.floating, borderColor: colors.primary, backgroundColor: colors.infoBg },
    place: { minWidth: 36, ...boldText(17), textAlign: 'center', color: colors.textSecondary },
    texts: { flex: 1, gap: 2, paddingVertical: 10 },
    name: { ...boldText(17), color: colors.textPrimary },
    service: { fontSize: 15, color: colors.textSecondary },
    small: { fontSize: 14, lineHeight: 18, color: colors.textSecondary },
    details: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.sm },
    window: { ...boldText(15), color: colors.primary },
    chip: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    badge: { paddingHorizontal: 6, paddingVertical: 2, borderRadius: Radius.sm },
    tinted: { backgroundColor: colors.warningBg },
    locked: { ...boldText(14), color: colors.warningText },
    dot: { width: 10, height: 10, borderRadius: 5 },
    control: {
      width: 48,
      minHeight: 48,
      alignSelf: 'stretch',
      alignItems: 'center',
      justifyContent: 'center',
    },
    circle: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 18 },
  });
