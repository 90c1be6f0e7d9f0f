/*
 * Asks how often a job repeats and, for an ordinary series, when it ends. The frequency, the end
 * entries and the unfolded list are local state, and `goOn` turns them into the arguments of
 * `onNext`. A season takes the same path with two differences: it can't go on without a frequency,
 * and it hands on no end.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { localizedDay } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { frequencyLabel, t } from '@/i18n/messages';
import { type Frequency, MORE_FREQUENCIES, PRIMARY_FREQUENCIES } from '@/jobs/frequencies';
import type { EndCondition } from '@/jobs/fields/endCondition';
import { StepFooter } from '@/app/ui/StepFooter';
import { StepTitle } from '@/app/ui/StepTitle';
import { type EndEntries, enteredEnd, entriesOfEnd, NO_END } from '@/jobs/fields/endEntries';
import { SeriesEndFields } from '@/jobs/fields/SeriesEndFields';

export interface StepFrequencyProps {
  /** When this changes to another frequency, the step selects it. */
  initialFrequency?: Frequency | null;
  initialEndCondition?: EndCondition | null;
  /** A season must repeat, and its end is asked for later. */
  forceSeasonal?: boolean;
  nextLabel?: string;
  backLabel?: string;
  /** Without a frequency it is a one-off job. */
  onNext: (frequency: Frequency | null, endCondition: EndCondition | null, isSeasonal: boolean) => void;
  onBack: () => void;
}

export function StepFrequency(props: StepFrequencyProps) {
  // The default makes undefined and null the same, so a change between them isn't taken for a new
  // default below.
  const { initialFrequency = null, forceSeasonal = false } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const [frequency, setFrequency] = useState(initialFrequency);
  const [followed, setFollowed] = useState(initialFrequency);
  // Read on the first render only: an end condition that arrives later is ignored, unlike a
  // frequency.
  const [end, setEnd] = useState(() => entriesOfEnd(props.initialEndCondition));
  const [isMore, setIsMore] = useState(false);
  const [wasRefused, setWasRefused] = useState(false);

  // Sets state during rendering, which React allows if a condition stops it: `followed` equals the
  // prop on the next pass. The new default shows without a frame of the old one, and replaces even
  // a frequency the user has tapped. When the default goes back to null, the choice stays.
  if (initialFrequency !== followed) {
    setFollowed(initialFrequency);
    if (initialFrequency) setFrequency(initialFrequency);
  }

  const title = t(forceSeasonal ? 'seasonals.howOften' : 'quickAdd.frequency');
  const isMissing = forceSeasonal && !frequency;
  // Governs both whether the end fields are shown and whether `goOn` hands an end on, so a hidden
  // entry can't slip through.
  const canEnd = !!frequency && !forceSeasonal;
  const changeEnd = (change: Partial<EndEntries>) => setEnd((before) => ({ ...before, ...change }));

  function toggle(tapped: Frequency): void {
    setFrequency(tapped === frequency ? null : tapped);
    // Only tapping the chosen chip clears the end. Going from one frequency straight to another
    // keeps it.
    if (tapped === frequency) changeEnd(NO_END);
  }

  function goOn(): void {
    // `wasRefused` is never reset. After a refusal, choosing a frequency hides the message, and
    // tapping that frequency off brings it back as an alert.
    if (isMissing) setWasRefused(true);
    else props.onNext(frequency, canEnd ? enteredEnd(end) : null, forceSeasonal);
  }

  // A function used by both lists of frequencies. The longer list is filtered so that a chosen
  // frequency stays in sight when the list is folded.
  const chip = (name: Frequency) => (
    <Chip
      key={name}
      label={frequencyLabel(name)}
      selected={name === frequency}
      onPress={() => toggle(name)}
    />
  );

  return (
    <View style={styles.step}>
      <KeyboardSafeScrollView contentContainerStyle={styles.content}>
        <StepTitle
          title={title}
          hint={t(forceSeasonal ? 'seasonals.frequencyHelper' : 'quickAdd.oneOffHint')}
        />
        <ChipRow label={title}>
          {PRIMARY_FREQUENCIES.map(chip)}
          <Chip
            tone="primary"
            label={t(isMore ? 'quickAdd.less' : 'quickAdd.more')}
            onPress={() => setIsMore(!isMore)}
          />
          {MORE_FREQUENCIES.filter((name) => isMore || name === frequency).map(chip)}
        </ChipRow>
        {canEnd ? <SeriesEndFields entries={end} onChange={changeEnd} untilText={untilText} /> : null}
        {isMissing ? (
          <Text role={wasRefused ? 'alert' : undefined} style={[styles.hint, wasRefused && styles.refused]}>
            {t('seasonals.pickFrequencyFirst')}
          </Text>
        ) : null}
      </KeyboardSafeScrollView>
      <StepFooter
        backLabel={props.backLabel}
        onBack={props.onBack}
        nextLabel={props.nextLabel ?? t('quickAdd.findSlot')}
        leadsOn
        isIncomplete={isMissing}
        onNext={goOn}
      />
    </View>
  );
}

/**
 * Has the year as well, since a series can end in a later one. In US English the text reads "Until
 * Thu, Mar 5, 2026".
 */
const WHOLE_DATE = { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' } as const;

const untilText = (day: string): string => t('quickAdd.until', { date: localizedDay(day, WHOLE_DATE) });

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    content: { gap: Spacing.md, padding: Spacing.md },
    hint: textStyles(colors).hint,
    refused: { color: colors.danger },
  });
