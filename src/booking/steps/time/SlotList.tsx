import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { SlotCard } from './SlotCard';
import type { StepTimeProps } from './types';

interface Props extends StepTimeProps {
  disabled: boolean;
  onSuggestionPlaced: (offset: number) => void;
}

/** Renders no view around the cards, so that their offsets are those in the scrolling area. */
export function SlotList(props: Props) {
  const { slotOptions, selectedSlot, suggestedSlotKey, disabled } = props;
  const styles = useThemedStyles(makeStyles);

  // When a saved booking is resumed, no day is read: show neither a spinner nor a message that slots are missing.
  if (props.recoveringSavedBooking && !slotOptions.length) return null;
  if (props.scheduleLoading) {
    return (
      <View style={styles.nothing}>
        <ActivityIndicator color={styles.hint.color} />
        <Text style={styles.hint}>{t('quickAdd.loadingSchedule')}</Text>
      </View>
    );
  }
  return (
    <>
      {props.scheduleError ? (
        <RetryRow
          action=""
          message={t('quickAdd.scheduleLoadError')}
          onRetry={disabled ? undefined : props.onRetrySchedule}
        />
      ) : null}
      {slotOptions.length || props.scheduleError ? null : (
        <View style={styles.nothing}>
          <Icon name="calendar-outline" size={40} color={styles.hint.color} />
          <Text style={styles.noSlots}>{t('quickAdd.noSlots')}</Text>
          <Text style={styles.hint}>{t('quickAdd.noSlotsHint')}</Text>
        </View>
      )}
      {slotOptions.map((slot) => (
        <SlotCard
          key={slot.key}
          slot={slot}
          address={props.slotAddresses?.[slot.key]}
          selected={slot.key === selectedSlot?.key}
          isSuggested={slot.key === suggestedSlotKey}
          disabled={disabled}
          onPress={() => props.setSelectedSlot(slot)}
          onPlaced={(offset) => slot.key === suggestedSlotKey && props.onSuggestionPlaced(offset)}
        />
      ))}
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    nothing: { alignItems: 'center', gap: Spacing.sm, paddingVertical: Spacing.xl },
    noSlots: { ...boldText(17), textAlign: 'center', color: colors.textPrimary },
    hint: { ...textStyles(colors).hint, textAlign: 'center' },
  });
