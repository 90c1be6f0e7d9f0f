/*
 * Draws one correction request as a card that opens it when pressed. It keeps no state: the
 * wording comes from the shared helpers, and the parent decides what opening means.
 */
import { Pressable, StyleSheet, Text } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { HoursRequest } from '../types';
import { hoursKind, hoursSource, requestSpan, requestStatus, workerAndDay } from '../words';

interface Props {
  request: HoursRequest;
  zone: string;
  /**
   * Gets no argument, so the parent must bind the request itself.
   */
  onOpen: () => void;
}

export function RequestRow({ request, zone, onOpen }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { line, proposed, reason } = request;
  // The title falls back with `||` because `parseRequest` stores an empty text, not null, when
  // there is no label; `??` would leave the line blank. Both spans get the same day and zone, so
  // that recorded and proposed times can be compared directly.
  return (
    <Pressable
      role="button"
      onPress={onOpen}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Text style={styles.label}>{workerAndDay(request)}</Text>
      <Text style={styles.body}>{line.title || t('crewHours.shift')}</Text>
      <Text style={styles.hint}>
        {hoursKind(line.targetKind)} · {hoursSource(line.source)}
      </Text>
      <Text style={styles.hint}>
        {t('crewHours.recorded')}: {requestSpan(line.recorded, line.day, zone)}
      </Text>
      <Text style={styles.warning}>
        {t('crewHours.proposed')}: {requestSpan(proposed, line.day, zone)}
      </Text>
      <Text style={styles.hint}>{reason}</Text>
      <Text style={styles.warning}>{requestStatus(request)}</Text>
    </Pressable>
  );
}

/**
 * `warning` marks the two texts that matter most for a decision: the proposed span and the status.
 */
const makeStyles = (colors: ThemePalette) => {
  const { label, body, hint } = textStyles(colors);
  return StyleSheet.create({
    row: { gap: 2, padding: Spacing.md, borderRadius: Radius.md, backgroundColor: colors.bgCard },
    pressed: { opacity: 0.5 },
    label,
    body,
    hint,
    warning: { ...boldText(14), color: colors.warningText },
  });
};
