import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { shortDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { timeLabel } from '../../phoneWording';
import { NOTIFY_DAYS } from '../../loadNotify';
import type { NotifyClient, NotifyVisit } from '../../types';
import { shortAddress } from '../../visitRules';
import { channelWords, noticeMarks } from '../words';

interface RowProps {
  isTicked: boolean;
  /** Must stay the same function, or every row is rendered again. */
  onToggle: (id: string) => void;
}

interface VisitProps extends RowProps {
  visit: NotifyVisit;
  /** False if a header above shows the date. */
  hasDate: boolean;
  zone: string;
}

export const VisitRow = memo(function VisitRow({ visit, hasDate, zone, ...row }: VisitProps) {
  useLanguage();
  const detail = [hasDate && shortDay(visit.date), timeLabel(visit), visit.service].filter(Boolean);
  return (
    <TickRow
      {...row}
      id={visit.jobId}
      recipient={visit}
      detail={detail.join(' · ')}
      marks={noticeMarks(visit, zone)}
    />
  );
});

export const ClientRow = memo(function ClientRow({ client, ...row }: RowProps & { client: NotifyClient }) {
  useLanguage();
  const { clientId, nextVisit } = client;
  const detail = nextVisit
    ? t('notify.nextVisit', { date: shortDay(nextVisit) })
    : t('notify.noVisits', { days: NOTIFY_DAYS });
  const marks = client.isUnsubscribed ? [t('bulkEmail.unsubscribedPill')] : [];
  return <TickRow {...row} id={clientId} recipient={client} detail={detail} marks={marks} />;
});

interface Props extends RowProps {
  id: string;
  recipient: NotifyVisit | NotifyClient;
  detail: string;
  marks: string[];
}

function TickRow({ id, recipient, detail, marks, isTicked, onToggle }: Props) {
  const { primary, textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const lines = [shortAddress(recipient.address) ?? t('notify.noAddress'), detail, channelWords(recipient)];
  return (
    <Pressable
      role="checkbox"
      aria-checked={isTicked}
      aria-label={[recipient.name, ...lines, ...marks].filter(Boolean).join(', ')}
      onPress={() => onToggle(id)}
      style={styles.row}
    >
      <Icon
        name={isTicked ? 'checkbox' : 'square-outline'}
        size={26}
        color={isTicked ? primary : textSecondary}
      />
      <View style={styles.words}>
        <Text style={styles.name}>{recipient.name}</Text>
        {lines.map((line, place) =>
          line ? (
            <Text key={place} style={styles.line}>
              {line}
            </Text>
          ) : null,
        )}
        {marks.length ? (
          <View style={styles.marks}>
            {marks.map((mark) => (
              <Badge key={mark} label={mark} tone="warning" />
            ))}
          </View>
        ) : null}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm + Spacing.xs,
      paddingVertical: Spacing.sm,
    },
    words: { flex: 1 },
    name: textStyles(colors).label,
    line: textStyles(colors).hint,
    marks: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.xs, marginTop: Spacing.xs },
  });
