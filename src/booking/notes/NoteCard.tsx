import { StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import type { BushNote } from './journal';

interface Props {
  note: BushNote;
  /** The note's booking waits to be sent, so the note must not be booked again. */
  isQueued: boolean;
  isOnline: boolean;
  onConvert: () => void;
  onDelete: () => void;
}

export function NoteCard({ note, isQueued, isOnline, onConvert, onDelete }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { name, address, details } = note;
  return (
    <View style={styles.card}>
      <View style={styles.row}>
        <View style={styles.texts}>
          <Text style={styles.name}>{name}</Text>
          {address ? <Text style={styles.address}>{address}</Text> : null}
          {details ? <Text style={styles.details}>{details}</Text> : null}
          <Text style={styles.time}>{timeOfDay(note.created_at)}</Text>
        </View>
        <IconButton
          icon="trash-outline"
          color={colors.textSecondary}
          label={t('bush.deleteNamed', { name })}
          onPress={onDelete}
          style={styles.button}
        />
        {isOnline && !isQueued ? (
          <IconButton
            icon="arrow-forward"
            color={colors.bgCard}
            label={t('bush.convertNamed', { name })}
            onPress={onConvert}
            style={[styles.button, styles.convert]}
          />
        ) : null}
      </View>
      {isQueued ? <Text style={styles.queued}>{t('bush.bookingQueued')}</Text> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.sm,
      padding: 12,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    texts: { flex: 1, minWidth: 0, gap: 2 },
    name: { ...boldText(18), color: colors.textPrimary },
    address: { fontSize: 15, lineHeight: 20, color: colors.textSecondary },
    details: { fontSize: 15, lineHeight: 20, color: colors.textPrimary },
    time: { fontSize: 13, lineHeight: 18, color: colors.textSecondary },
    button: { borderRadius: 24 },
    convert: { backgroundColor: colors.textPrimary },
    queued: {
      padding: Spacing.sm,
      borderRadius: Radius.sm,
      overflow: 'hidden',
      fontSize: 14,
      lineHeight: 19,
      color: colors.primaryDark,
      backgroundColor: colors.infoBg,
    },
  });
