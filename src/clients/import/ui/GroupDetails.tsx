import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { effectivePattern, type ImportChoice, settableBy } from '../decisions';
import { addressOf, FREQUENCIES, frequencyName, filledTexts, weekdayName } from '../groupTexts';
import type { GroupAction, ImportGroup } from '../../../../supabase/functions/import-clients/wire';

interface Props {
  group: ImportGroup;
  action: GroupAction | null;
  choice?: ImportChoice;
  disabled: boolean;
  /** Gets only the field that was changed. */
  onChoose: (chosen: ImportChoice) => void;
}

const WEEKDAYS = [1, 2, 3, 4, 5, 6, 0];
const DAY_COUNTS = FREQUENCIES.map(({ days }) => days);

/** What an opened row shows. */
export function GroupDetails({ group, action, choice, disabled, onChoose }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { reason, existing } = group;
  const pattern = effectivePattern(group, choice);
  const sets = settableBy(action, group);
  const maySplit = group.record_ids.length > 1 && action !== 'split' && !group.check_merge;
  if (!reason && !existing && !maySplit && !sets.day && !sets.frequency) return null;

  return (
    <View style={styles.details}>
      {reason ? <Text style={styles.reason}>{reason}</Text> : null}
      {existing ? (
        <>
          <Values
            title={t('clients.importYours')}
            values={filledTexts([existing.name, existing.address_text, existing.phone, existing.email])}
          />
          <Values
            title={t('clients.importImported')}
            values={filledTexts([group.name, addressOf(group), ...group.phones, group.email])}
          />
        </>
      ) : null}
      {maySplit ? (
        <LinkButton
          label={t('clients.importActionSplit')}
          disabled={disabled}
          onPress={() => onChoose({ action: 'split' })}
        />
      ) : null}
      {sets.day ? (
        <Picker
          title={t('clients.importVisitDay')}
          options={WEEKDAYS}
          optionWidth="22%"
          nameOf={weekdayName}
          chosen={pattern.weekday}
          disabled={disabled}
          onPick={(weekday) => onChoose({ weekday })}
        />
      ) : null}
      {sets.frequency ? (
        <Picker
          title={t('clients.importHowOften')}
          options={DAY_COUNTS}
          optionWidth="48%"
          nameOf={frequencyName}
          chosen={pattern.frequency_days}
          disabled={disabled}
          onPick={(frequency_days) => onChoose({ frequency_days })}
        />
      ) : null}
    </View>
  );
}

function Values({ title, values }: { title: string; values: string[] }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Section title={title}>
      <View>
        {values.map((value, place) => (
          <Text key={place} style={styles.value}>
            {value}
          </Text>
        ))}
      </View>
    </Section>
  );
}

interface PickerProps {
  title: string;
  options: number[];
  /** So that the options form columns. */
  optionWidth: `${number}%`;
  nameOf: (option: number) => string;
  chosen: number | null;
  disabled: boolean;
  /** Null if the user taps the option that is already chosen. */
  onPick: (option: number | null) => void;
}

const Picker = ({ title, options, optionWidth, nameOf, chosen, disabled, onPick }: PickerProps) => (
  <Section title={title}>
    <ChipRow label={title}>
      {options.map((option) => (
        <View key={option} style={{ width: optionWidth }}>
          <Chip
            fills
            label={nameOf(option)}
            selected={option === chosen}
            disabled={disabled}
            onPress={() => onPick(option === chosen ? null : option)}
          />
        </View>
      ))}
    </ChipRow>
  </Section>
);

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    details: { gap: 12, padding: 12, borderTopWidth: 1, borderTopColor: colors.border },
    reason: { fontSize: 14, lineHeight: 20, fontStyle: 'italic', color: colors.textSecondary },
    value: { fontSize: 14, lineHeight: 20, color: colors.textPrimary },
  });
