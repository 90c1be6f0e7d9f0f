import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { localizedDay } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import { type EntryForm, withColon } from './entryForm';
import { type EntryEditor, useEntryEditor } from './useEntryEditor';

interface Props {
  opened: EntryForm;
  /** The time zone in which the times are shown. */
  zone: string;
  /** Whether another tab hides the sheet, without closing it. */
  isHidden: boolean;
  reload: () => Promise<void>;
}

/** The sheet for a member's clock entry. It starts open: to open it again, give it a new `key`. */
export function EntrySheet({ opened, zone, isHidden, reload }: Props) {
  const editor = useEntryEditor(opened, zone, reload);
  return (
    <Sheet
      closeButton
      keyboardAware
      visible={editor.isOpen && !isHidden}
      title={t(opened.entryId ? 'timesheets.editClockEntry' : 'timesheets.addClockEntry')}
      closeDisabled={editor.isSaving}
      onClose={editor.close}
    >
      <Form editor={editor} />
    </Sheet>
  );
}

function Form({ editor }: { editor: EntryEditor }) {
  const texts = useTextStyles();
  const { form, isSaving, change } = editor;
  const { name, day, days, jobTimes, errors, endsNextDay, entryId } = form;
  return (
    <View style={styles.form}>
      <Text style={texts.body}>
        {name} — {localizedDay(day)}
      </Text>
      {jobTimes ? <Text style={texts.hint}>{t('timesheets.jobTimesHint', { hint: jobTimes })}</Text> : null}
      {days.length > 1 ? (
        <ChipRow>
          {days.map((choice) => (
            <Chip
              key={choice}
              label={localizedDay(choice)}
              selected={choice === day}
              onPress={() => change({ day: choice })}
            />
          ))}
        </ChipRow>
      ) : null}
      <TimeField
        labelKey="timesheets.clockInLabel"
        placeholder="07:30"
        value={form.clockIn}
        errorKey={errors.clockIn}
        onChange={(clockIn) => change({ clockIn, errors: { ...errors, clockIn: undefined } })}
      />
      <TimeField
        labelKey="timesheets.clockOutLabel"
        placeholder="15:30"
        value={form.clockOut}
        onChange={(clockOut) => change({ clockOut, errors: { ...errors, clockOut: undefined } })}
      />
      <View>
        <SwitchRow
          title={t('timesheets.endsNextDay')}
          value={endsNextDay}
          onChange={(value) => change({ endsNextDay: value, errors: { ...errors, clockOut: undefined } })}
        />
        <InlineError message={errors.clockOut && t(errors.clockOut)} />
      </View>
      <Button
        label={t(isSaving ? 'timesheets.saving' : 'common.save')}
        disabled={isSaving}
        onPress={editor.save}
      />
      {entryId ? (
        <Button
          variant="quiet"
          label={t('timesheets.deleteEntry')}
          disabled={isSaving}
          onPress={editor.remove}
        />
      ) : null}
    </View>
  );
}

interface TimeFieldProps {
  labelKey: TextKey;
  placeholder: string;
  value: string;
  errorKey?: TextKey;
  onChange: (time: string) => void;
}

function TimeField({ labelKey, placeholder, value, errorKey, onChange }: TimeFieldProps) {
  const texts = useTextStyles();
  return (
    <View style={styles.field}>
      <Text style={texts.label}>{t(labelKey)}</Text>
      <Field
        label={t(labelKey)}
        placeholder={placeholder}
        inputMode="numeric"
        maxLength={5}
        value={value}
        isWrong={!!errorKey}
        onChangeText={(typed) => onChange(withColon(typed))}
      />
      <InlineError message={errorKey && t(errorKey)} />
    </View>
  );
}

const styles = StyleSheet.create({
  form: { gap: Spacing.md },
  field: { gap: Spacing.xs },
});
