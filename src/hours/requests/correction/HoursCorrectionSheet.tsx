/*
 * Opens a sheet in which a member types other times for one line of their hours, with a reason.
 * The outer component owns the saving: it runs `onSave`, closes the sheet on success and keeps it
 * open on failure. The inner form owns the typed text and works out a proposal from it on every
 * render, which feeds both the difference shown and the check on saving. Text stays text until
 * then, so half-typed times are no problem for the fields. The `key` ties the form's state to the
 * content of the line, the draft and the zone: new content starts a fresh form, while an equal
 * copy keeps what was typed.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { mediumDay } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import { durationHeading, hoursDuration, hoursMinutes, hoursSource, hoursSpan } from '../words';
import {
  type LineToCorrect,
  fieldsFor,
  type HoursCorrection,
  problemWith,
  proposalOf,
  type TypedCorrection,
} from './proposal';

interface Props {
  /** The sheet is open while there is a line. */
  line: LineToCorrect | null;
  /** An earlier, unsent proposal for the line. */
  draft?: HoursCorrection;
  /**
   * The zone in which typed times are read and recorded ones are shown.
   */
  zone: string;
  onClose: () => void;
  /** If `onSave` throws, the sheet stays open. */
  onSave: (line: LineToCorrect, values: HoursCorrection) => Promise<unknown>;
}

/** Lets a member propose other times for a line of their hours. */
export function HoursCorrectionSheet({ line, draft, zone, onClose, onSave }: Props) {
  const [isSaving, whileSaving] = useBusy();
  // Closing is ignored during a save, so the form is still there to show a failure.
  const close = () => {
    if (!isSaving) onClose();
  };
  return (
    <Sheet keyboardAware visible={!!line} title={t('crewHours.editTime')} onClose={close}>
      {line ? (
        <Form
          key={JSON.stringify([line, draft, zone])}
          line={line}
          draft={draft}
          zone={zone}
          isSaving={isSaving}
          onSave={(values, onFailed) =>
            void whileSaving(async () => {
              try {
                await onSave(line, values);
              } catch {
                // The form sets its own message here, as the problem is part of its state.
                // Returning skips `onClose` below.
                onFailed(); // whatever the reason, nothing that was typed is lost
                return;
              }
              // Reached only after `onSave` has resolved.
              onClose();
            })
          }
          onClose={close}
        />
      ) : null}
    </Sheet>
  );
}

interface FormProps {
  line: LineToCorrect;
  draft?: HoursCorrection;
  zone: string;
  isSaving: boolean;
  /**
   * `onFailed` is for the caller to run when the save fails; the form gets no promise to wait for.
   */
  onSave: (values: HoursCorrection, onFailed: () => void) => void;
  onClose: () => void;
}

function Form({ line, draft, zone, isSaving, onSave, onClose }: FormProps) {
  const styles = useThemedStyles(makeStyles);
  // The initializer runs once per mount. Later renders don't overwrite the typed text, and a
  // changed line or draft gets in only through the new `key`.
  const [typed, setTyped] = useState(() => fieldsFor(line, draft, zone));
  const [problem, setProblem] = useState<TextKey | null>(null);
  // A shift has no break field. Its break is taken from the line by `proposalOf`, whatever the
  // typed fields hold.
  const isShift = line.kind === 'shift';
  const recorded = hoursMinutes(hoursDuration(line));
  // Null while the typed values are invalid, for instance halfway through typing a time. The
  // difference below is then worked out from null instead of a duration.
  const proposal = proposalOf(line, typed, zone);

  function change(fields: Partial<TypedCorrection>): void {
    // Merging into the latest state keeps the other fields when two changes come before the next
    // render.
    setTyped((before) => ({ ...before, ...fields }));
    // An old message goes away at the first edit; the fields are checked again on the next save.
    setProblem(null);
  }

  function save(): void {
    // `problemWith` also reports a null proposal, so the second half of the condition below mainly
    // narrows the type.
    const found = problemWith(line, proposal, typed.reason);
    setProblem(found);
    if (found || !proposal) return;
    // The reason is trimmed only here, so spaces stay as typed in the field while the member is
    // writing.
    onSave({ ...proposal, reason: typed.reason.trim() }, () => setProblem('crewHours.draftSaveFailed'));
  }

  // A function that returns elements, not a component. A component defined inside `Form` would be
  // a new type on every render, and React would remount the field and lose its focus.
  const timeField = (name: 'start' | 'finish', labelKey: TextKey) => (
    <View style={styles.time}>
      <Text style={styles.label}>{t(labelKey)}</Text>
      <Field
        label={t(labelKey)}
        placeholder={t('manualTime.placeholder')}
        value={typed[name]}
        maxLength={12}
        editable={!isSaving}
        onChangeText={(text) => change({ [name]: text })}
      />
    </View>
  );

  return (
    <View style={styles.form}>
      <View>
        <Text style={styles.label}>{line.label}</Text>
        <Text style={styles.hint}>
          {mediumDay(line.date)} · {hoursSource(line.source)}
        </Text>
      </View>
      <View>
        <Text style={styles.hint}>{t('crewHours.recorded')}</Text>
        <Text style={styles.body}>
          {hoursSpan(line, zone)} · {recorded}
        </Text>
      </View>
      <Text role="heading" style={styles.label}>
        {t('crewHours.proposed')}
      </Text>
      <View style={styles.times}>
        {timeField('start', 'crewHours.start')}
        {timeField('finish', 'crewHours.finish')}
      </View>
      <SwitchRow
        title={t('crewHours.endsNextDay')}
        value={typed.endsNextDay}
        disabled={isSaving}
        onChange={(endsNextDay) => change({ endsNextDay })}
      />
      {isShift ? null : (
        <View style={styles.field}>
          <Text style={styles.label}>{t('crewHours.breakMinutes')}</Text>
          <Field
            label={t('crewHours.breakMinutes')}
            inputMode="numeric"
            value={typed.breakMinutes}
            maxLength={4}
            editable={!isSaving}
            onChangeText={(breakMinutes) => change({ breakMinutes })}
          />
          <Text style={styles.hint}>{t('crewHours.breakWorkingOnly')}</Text>
        </View>
      )}
      <Text aria-live="polite" style={styles.difference}>
        {durationHeading(line.kind)}: {recorded} → {hoursMinutes(proposal && hoursDuration(proposal))}
      </Text>
      <View style={styles.field}>
        <Text style={styles.label}>{t('crewHours.reason')}</Text>
        <Field
          label={t('crewHours.reason')}
          placeholder=""
          lines={2}
          autoCorrect
          value={typed.reason}
          maxLength={500}
          editable={!isSaving}
          onChangeText={(reason) => change({ reason })}
        />
      </View>
      <InlineError message={problem && t(problem)} />
      <Button label={t('common.done')} busy={isSaving} onPress={save} />
      <Button variant="quiet" label={t('common.cancel')} disabled={isSaving} onPress={onClose} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) => {
  // `difference` spreads `label` first, so that the warning color set after it wins over the
  // label's own.
  const { label, hint, body } = textStyles(colors);
  return StyleSheet.create({
    form: { gap: Spacing.md },
    label,
    hint,
    body,
    times: { flexDirection: 'row', gap: Spacing.sm },
    time: { flex: 1, minWidth: 0, gap: Spacing.xs },
    field: { gap: Spacing.xs },
    difference: {
      ...label,
      padding: Spacing.md,
      borderRadius: Radius.md,
      color: colors.warningText,
      backgroundColor: colors.warningBg,
    },
  });
};
