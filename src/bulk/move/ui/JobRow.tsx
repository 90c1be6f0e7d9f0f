import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { isOperator } from '@/core/identity';
import { amountText } from '@/core/money';
import type { PaymentStatus } from '@/core/states';
import { t, type TextKey } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { startText } from '@/run/cards/workTexts';
import type { Timed } from '../flow/state';
import { nameOf } from '../summaries';

const PILLS: Partial<Record<PaymentStatus, TextKey>> = {
  paid: 'phaseM1.paid',
  prepaid: 'phaseM1.prepaid',
  processing: 'phaseM1.processing',
};

/** "Mowing · Fixed 1:00 pm". The address tells apart the jobs of a client with several properties. */
export function jobDetail(job: Timed<Job>): string {
  const start = startText(job);
  const time = job.fixed_start_time && start ? t('phaseM1.fixedAt', { time: start }) : start;
  return [job.service_type, time, job.property_id && job.address].filter(Boolean).join(' · ');
}

export function PaymentPill({ status }: { status: PaymentStatus }) {
  const styles = useThemedStyles(makeStyles);
  const key = PILLS[status];
  return key ? <Text style={styles.pill}>{t(key)}</Text> : null;
}

interface Props {
  job: Timed<Job>;
  isTicked: boolean;
  onPress: () => void;
}

export function JobRow({ job, isTicked, onPress }: Props) {
  const { primary, textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const detail = jobDetail(job);
  const pillKey = PILLS[job.payment_status];
  const [price, pill] = isOperator() ? [] : [amountText(job.price), pillKey && t(pillKey)];
  return (
    <Pressable
      role="checkbox"
      aria-checked={isTicked}
      aria-label={[nameOf(job), job.fixed_start_time && t('phaseM1.fixedTime'), detail, price, pill]
        .filter(Boolean)
        .join(', ')}
      onPress={onPress}
      style={styles.row}
    >
      <Icon
        name={isTicked ? 'checkbox' : 'square-outline'}
        size={26}
        color={isTicked ? primary : textSecondary}
      />
      <View style={styles.words}>
        <Text numberOfLines={1} style={styles.label}>
          {nameOf(job)}
        </Text>
        <View style={styles.detailRow}>
          {job.fixed_start_time ? <Icon name="lock-closed" size={14} color={textSecondary} /> : null}
          <Text style={styles.detail}>{detail}</Text>
        </View>
      </View>
      <View style={styles.money}>
        {price ? <Text style={styles.label}>{price}</Text> : null}
        {pill ? <PaymentPill status={job.payment_status} /> : null}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingVertical: Spacing.xs,
    },
    words: { flex: 1 },
    label: textStyles(colors).label,
    detailRow: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    detail: { ...textStyles(colors).hint, flex: 1 },
    money: { alignItems: 'flex-end' },
    pill: {
      ...boldText(13),
      ...toneColors(colors, 'primary'),
      paddingHorizontal: Spacing.sm,
      borderRadius: Radius.sm,
      overflow: 'hidden',
    },
  });
