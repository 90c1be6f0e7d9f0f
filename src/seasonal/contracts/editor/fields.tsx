/*
 * Provides the controls that the template and upload steps are assembled from. They are controlled
 * components: each shows a value from the composer's form and reports an edit as a partial form
 * through change, which leaves the other fields alone. The one piece of local state is whether the
 * start date's calendar is open. Choices knows nothing of the form and serves any list of strings
 * or numbers.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { Section } from '@/app/ui/Section';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getLanguage, t } from '@/i18n/messages';
import { formatContractDate } from '../../../../supabase/functions/_shared/contracts/format';
import type { Composer } from './useComposer';

// The fields that written and uploaded contracts share.

interface StepProps {
  composer: Composer;
}

/** A day in the app's language, whatever the contract's is. */
export const formDate = (day: string): string => formatContractDate(day, getLanguage());

/**
 * One Value type ties the list, the chosen value and both callbacks together, so that a list of
 * numbers can't be paired with a handler for strings.
 */
interface ChoicesProps<Value> {
  /**
   * Names the whole row of chips, not a single one.
   */
  title: string;
  values: readonly Value[];
  /**
   * May be missing from values.
   */
  chosen: Value;
  /**
   * Must also cope with a chosen value from outside the list, as that gets a chip too.
   */
  label: (value: Value) => string;
  onChoose: (value: Value) => void;
}

/** Also shows a draft's value that isn't in `values`, until the user chooses another. */
export function Choices<Value extends string | number>({
  title,
  values,
  chosen,
  label,
  onChoose,
}: ChoicesProps<Value>) {
  // With values 7, 14 and 30 and 10 chosen, the chips are 7, 14, 30 and 10. Once 14 is chosen, the
  // 10 is gone. Values serve as React keys, so the list must hold no duplicates; the extra one is
  // added only when absent and can't cause any.
  return (
    <ChipRow label={title}>
      {(values.includes(chosen) ? values : [...values, chosen]).map((value) => (
        <Chip key={value} label={label(value)} selected={value === chosen} onPress={() => onChoose(value)} />
      ))}
    </ChipRow>
  );
}

export function StartDate({ composer: { form, change } }: StepProps) {
  const styles = useThemedStyles(makeStyles);
  // Pressing the row toggles the calendar, so it can be closed again without choosing a day.
  const [isChoosing, setChoosing] = useState(false);
  return (
    <Section title={t('contracts.starts')}>
      <Pressable
        role="button"
        aria-label={`${t('contracts.starts')}, ${formDate(form.startDate)}`}
        aria-expanded={isChoosing}
        onPress={() => setChoosing(!isChoosing)}
        style={({ pressed }) => [styles.day, pressed && styles.pressed]}
      >
        <Icon name="calendar-outline" size={22} color={styles.dayText.color} />
        <Text style={styles.dayText}>{formDate(form.startDate)}</Text>
      </Pressable>
      {isChoosing ? (
        <MonthCalendar
          selected={form.startDate}
          onSelect={(startDate) => {
            change({ startDate });
            setChoosing(false);
          }}
        />
      ) : null}
    </Section>
  );
}

/**
 * The text is kept as typed. templateTerms trims it and works out the client's state from it, so
 * an edit here can change which state the contract names.
 */
export const ServiceAddress = ({ composer: { form, change } }: StepProps) => (
  <Section title={t('contracts.address')}>
    <Field
      label={t('contracts.address')}
      placeholder={t('contracts.addressPlaceholder')}
      maxLength={200}
      value={form.address}
      onChangeText={(address) => change({ address })}
    />
  </Section>
);

/** Required in Ohio. */
export const SellerSignature = ({ composer: { form, change } }: StepProps) => (
  <>
    <Section title={t('contracts.sellerSignature')}>
      <Field
        label={t('contracts.sellerSignature')}
        placeholder={t('contracts.sellerSignaturePlaceholder')}
        autoCapitalize="words"
        maxLength={120}
        value={form.sellerName}
        onChangeText={(sellerName) => change({ sellerName })}
      />
    </Section>
    <WarningNote text={t('contracts.ohWaitToStart')} />
  </>
);

/**
 * Each language is written in itself and isn't translated, so its speakers recognise it whatever
 * language the app is in.
 */
const LANGUAGE_NAMES = { en: 'English', es: 'Español' };

/**
 * Sets the language of the contract only; the app's own language stays as it is. A new form starts
 * with the app's.
 */
export function ContractLanguageChoice({ composer: { form, change } }: StepProps) {
  const { hint } = useTextStyles();
  return (
    <Section title={t('contracts.language')}>
      <Choices
        title={t('contracts.language')}
        values={['en', 'es'] as const}
        chosen={form.language}
        label={(language) => LANGUAGE_NAMES[language]}
        onChoose={(language) => change({ language })}
      />
      <Text style={hint}>{t('contracts.languageHint')}</Text>
    </Section>
  );
}

export function WarningNote({ text }: { text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.note}>
      <Icon name="information-circle-outline" size={20} color={styles.noteText.color} />
      <Text style={styles.noteText}>{text}</Text>
    </View>
  );
}

/**
 * In noteText the colour must come after the spread hint style, or the hint's colour would win
 * over the warning's. The flex of 1 makes long text wrap beside the icon.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    day: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    pressed: { opacity: 0.5 },
    dayText: { ...textStyles(colors).label, flex: 1 },
    note: {
      flexDirection: 'row',
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    noteText: { ...textStyles(colors).hint, flex: 1, color: colors.warningText },
  });
