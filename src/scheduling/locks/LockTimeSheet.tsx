import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { resolveBusinessTz } from '@/core/businessDay';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { humanizeDbError } from '@/core/dbErrors';
import { t } from '@/i18n/messages';
import { checkLockTime } from './manualTime';

interface Props {
  visible: boolean;
  jobName: string;
  /** The job's day. On a day when the clocks change, some times are refused. */
  date: string;
  /** Fills the field when the sheet opens. Later changes of the estimated time are ignored. */
  initialTime?: string | null;
  /** The job is locked now, and can be unlocked. */
  locked: boolean;
  /** Called with the time; null unlocks the job. Resolves with whether the sheet may close. */
  onSubmit: (time: string | null) => Promise<boolean>;
  onClose: () => void;
  note?: string;
}

export function LockTimeSheet(props: Props) {
  const { visible, jobName, date, initialTime, locked, onSubmit, onClose, note } = props;
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [form, setForm] = useState({ visible, ...filledWith(initialTime) });
  if (form.visible !== visible) setForm({ ...(visible ? filledWith(initialTime) : form), visible });
  const { text, error, isSaving } = form;
  const change = (part: Partial<typeof form>) => setForm((before) => ({ ...before, ...part }));

  async function submit(time: string | null): Promise<void> {
    if (isSaving) return;
    change({ isSaving: true });
    try {
      if (await onSubmit(time)) onClose();
    } catch (failure) {
      change({ error: humanizeDbError(failure, t('lockJobs.saveFailed')) });
    } finally {
      change({ isSaving: false });
    }
  }

  function lock(): void {
    const checked = checkLockTime(text, date, resolveBusinessTz());
    if (checked.time) void submit(checked.time);
    else change({ error: checked.error });
  }

  return (
    <Sheet
      visible={visible}
      title={`${t('lockJobs.lockAtTime')} · ${jobName}`}
      keyboardAware
      ownCloseButton
      onClose={isSaving ? () => {} : onClose}
    >
      <View style={styles.body}>
        <View style={styles.field}>
          <Text style={styles.label}>{t('manualTime.inputLabel')}</Text>
          <Field
            testID="lock-time-input"
            label={t('manualTime.inputLabel')}
            placeholder={t('manualTime.placeholder')}
            value={text}
            onChangeText={(typed) => change({ text: typed, error: null })}
            isWrong={!!error}
            editable={!isSaving}
            autoCapitalize="none"
            maxLength={12}
            returnKeyType="done"
            onSubmitEditing={lock}
          />
          <InlineError message={error} />
        </View>
        <Text style={[styles.hint, toneColors(colors, 'warning')]}>{t('lockJobs.sheetHint')}</Text>
        {note ? <Text style={styles.note}>{note}</Text> : null}
        <Button
          testID="lock-save"
          label={t('lockJobs.lock')}
          icon="lock-closed"
          busy={isSaving}
          onPress={lock}
        />
        {locked ? (
          <Button
            testID="lock-clear"
            label={t('lockJobs.unlock')}
            icon="lock-open"
            variant="warning"
            disabled={isSaving}
            onPress={() => void submit(null)}
          />
        ) : null}
        <Button
          testID="lock-cancel"
          label={t('common.cancel')}
          variant="quiet"
          disabled={isSaving}
          onPress={onClose}
        />
      </View>
    </Sheet>
  );
}

const filledWith = (time?: string | null) => ({
  text: time ?? '',
  error: null as string | null,
  isSaving: false,
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: { gap: Spacing.md },
    field: { gap: Spacing.xs },
    label: { ...boldText(15), color: colors.textPrimary },
    hint: { ...boldText(15), padding: 12, borderRadius: Radius.sm, overflow: 'hidden' },
    note: { fontSize: 15, lineHeight: 20, color: colors.textSecondary },
  });
