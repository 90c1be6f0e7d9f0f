/*
 * Draws one message of a client's history as a card, with its texts, the buttons that apply to it,
 * and a foot with channel, time and status. It keeps no state of its own: the parent tells whether
 * a long text is open and acts on the presses. The words come ready from the entry, and its status
 * code only decides the colour of the badge.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { MessageHistoryEntry } from '../entries';
import { messageTime } from '../moments';
import { messageStatusTone } from '../words';

interface Props {
  entry: MessageHistoryEntry;
  /** Shows a long body in full. */
  isOpen: boolean;
  onToggle: () => void;
  /** Missing while a text is being cancelled. */
  onCancel?: (messageId: string) => void;
}

const SHORT_LETTERS = 220;
const SHORT_LINES = 4;

/**
 * Either limit is enough: 221 letters in one line are long, and so are five lines of one letter. A
 * text of exactly 220 letters in four lines is not, and is shown whole even if it wraps into more
 * lines.
 */
const isLong = (body: string): boolean =>
  body.length > SHORT_LETTERS || body.split('\n').length > SHORT_LINES;

/**
 * `heldId` decides whether there is a cancel button, and `onCancel` whether it can be pressed. So
 * the button stays in place, disabled, while a cancel runs.
 */
export function HistoryEntry({ entry, isOpen, onToggle, onCancel }: Props) {
  const { kind, subject, body, heldId, channel, at, status, statusCode, incoming } = entry;
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const canFold = !!body && isLong(body);
  return (
    <View style={[styles.entry, incoming && styles.incoming]}>
      <Text style={texts.label}>{kind}</Text>
      {subject ? (
        <Text selectable style={texts.body}>
          {subject}
        </Text>
      ) : null}
      {body ? (
        <Text selectable numberOfLines={canFold && !isOpen ? SHORT_LINES : undefined} style={texts.quiet}>
          {body}
        </Text>
      ) : null}
      {canFold ? (
        <LinkButton
          label={t(isOpen ? 'phase6.messageShowLess' : 'phase6.messageShowAll')}
          onPress={onToggle}
        />
      ) : null}
      {heldId ? (
        <LinkButton label={t('sms.cancelHeld')} disabled={!onCancel} onPress={() => onCancel?.(heldId)} />
      ) : null}
      <View style={styles.foot}>
        <Text style={texts.hint}>{`${channel} · ${messageTime(at)}`}</Text>
        <Badge label={status} tone={messageStatusTone(statusCode)} />
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    entry: {
      gap: Spacing.xs,
      padding: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    incoming: { marginLeft: Spacing.lg, borderLeftWidth: 4, borderLeftColor: colors.primary },
    foot: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.sm },
  });
