import { ScrollView, StyleSheet, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { FieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Section } from '@/app/ui/Section';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { StepFooter } from '@/app/ui/StepFooter';
import { StepTitle } from '@/app/ui/StepTitle';
import { canConfirm, confirmLabelOf } from './confirmRules';
import { DayLine } from './DayLine';
import { ManualTimeSection } from './ManualTimeSection';
import { AgreedTimeBox, SeriesBox } from './Questions';
import { SlotList } from './SlotList';
import type { StepTimeProps } from './types';
import { useScrollToSuggestion } from './useScrollToSuggestion';

/** The choice of the visit's place in the day's run. The host keeps all that is chosen. */
export function StepTime(props: StepTimeProps) {
  const { manualTime, agreedTime, seriesGuard, missingRescheduleLength: length } = props;
  const { operators = [], setAssignedTo, loading = false, recoveringSavedBooking = false } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const { list, onSuggestionPlaced, onListSized } = useScrollToSuggestion(props);
  const isFrozen = loading || recoveringSavedBooking;
  const isTakenUpAgain = recoveringSavedBooking && !props.slotOptions.length;

  return (
    <View style={styles.step}>
      <View style={styles.top}>
        <StepTitle title={t(isTakenUpAgain ? 'firstRun.seasonalRecoveryTitle' : 'quickAdd.pickSlot')} />
        <DayLine {...props} />
      </View>

      <FieldScrollView
        ref={list}
        onLayout={({ nativeEvent }) => onListSized(nativeEvent.layout.height)}
        style={styles.middle}
        contentContainerStyle={styles.list}
      >
        {manualTime ? <ManualTimeSection {...manualTime} disabled={isFrozen} /> : null}
        <SlotList {...props} disabled={isFrozen} onSuggestionPlaced={onSuggestionPlaced} />
        {operators.length > 1 && setAssignedTo ? (
          <View style={styles.crew}>
            <Section title={t('quickAdd.assignTo')}>
              <ChipRow label={t('quickAdd.assignTo')}>
                {operators.map(({ user_id, display_name }) => (
                  <Chip
                    key={user_id}
                    label={display_name ?? ''}
                    selected={user_id === props.assignedTo}
                    disabled={isFrozen}
                    onPress={() => setAssignedTo(user_id)}
                  />
                ))}
              </ChipRow>
            </Section>
          </View>
        ) : null}
      </FieldScrollView>

      <ScrollView keyboardShouldPersistTaps="handled" style={styles.questions}>
        {agreedTime && !recoveringSavedBooking ? <AgreedTimeBox {...agreedTime} disabled={loading} /> : null}
        {seriesGuard && !recoveringSavedBooking ? <SeriesBox {...seriesGuard} disabled={loading} /> : null}
      </ScrollView>
      {length ? (
        <View style={styles.length}>
          <Section title={t('onboarding.durationLabel')}>
            <Field
              label={t('onboarding.durationLabel')}
              placeholder=""
              inputMode="numeric"
              editable={!isFrozen}
              value={length.value}
              onChangeText={length.onChange}
            />
          </Section>
        </View>
      ) : null}
      <StepFooter
        error={props.error ?? undefined}
        onBack={() => props.onBack()}
        isBackDisabled={isFrozen}
        nextLabel={confirmLabelOf(props)}
        isDisabled={!canConfirm(props)}
        isBusy={loading}
        onNext={() => props.onConfirm()}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    top: {
      gap: Spacing.xs,
      padding: Spacing.md,
      paddingBottom: 12,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    // A small phone has room for one field above the keyboard, and for a question with an answer without it.
    middle: { flex: 1, minHeight: 64 },
    questions: { flexGrow: 0, flexShrink: 1 },
    list: { gap: Spacing.sm, paddingHorizontal: Spacing.md, paddingVertical: 12 },
    crew: { marginTop: Spacing.sm },
    length: { padding: Spacing.md, borderTopWidth: 1, borderTopColor: colors.border },
  });
