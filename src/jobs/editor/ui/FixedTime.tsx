import { StyleSheet, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { JobEditor } from '../useJobEditor';

const USUAL = '06:00';

/** The time of day at which the job is to start, whatever comes before it. */
export function FixedTime({ editor }: { editor: JobEditor }) {
  const { edit, change, problems, clearProblem } = editor;
  const { isTimeFixed, fixedTime } = edit;
  return (
    <View style={styles.group}>
      <SwitchRow
        title={t('jobCard.fixedTimeLabel')}
        hint={t(isTimeFixed ? 'jobCard.fixedTimeOnHint' : 'jobCard.fixedTimeOffHint')}
        value={isTimeFixed}
        onChange={(next) => {
          change({ isTimeFixed: next, fixedTime: next ? fixedTime || USUAL : fixedTime });
          clearProblem('fixedTime');
        }}
      />
      {isTimeFixed ? (
        <Field
          label={t('jobCard.fixedTimeLabel')}
          placeholder={USUAL}
          maxLength={5}
          autoCapitalize="none"
          isWrong={!!problems.fixedTime}
          value={fixedTime}
          onChangeText={(text) => {
            change({ fixedTime: text });
            clearProblem('fixedTime');
          }}
        />
      ) : null}
      <InlineError message={problems.fixedTime} />
    </View>
  );
}

const styles = StyleSheet.create({ group: { gap: Spacing.sm } });
