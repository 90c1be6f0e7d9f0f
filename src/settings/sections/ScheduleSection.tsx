import { memo, useState } from 'react';
import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { SwitchMark, SwitchRow } from '@/app/ui/SwitchRow';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { normalizeClockInput } from '@/core/businessDay';
import { capitalized } from '@/i18n/capitalized';
import { nameOfWeekday } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { ProfileForm, ScheduleDay, SettingsStore, WeekForm } from '../types';

interface Props extends WeekForm {
  part?: 'all' | 'hours' | 'briefing' | 'routes';
  setStartTime: SettingsStore['setStartTime'];
  setDefaultHours: SettingsStore['setDefaultHours'];
  setUseCustomSchedule: SettingsStore['setUseCustomSchedule'];
  onUpdateDay: SettingsStore['updateScheduleDay'];
  setBriefingEnabled: SettingsStore['setBriefingEnabled'];
  setBriefingTime: SettingsStore['setBriefingTime'];
  profile: ProfileForm;
  setProfile: SettingsStore['editProfile'];
}

/** The working week, the morning briefing and how routes are planned. */
export const ScheduleSection = memo(function ScheduleSection({ part = 'all', ...props }: Props) {
  useLanguage();
  const texts = useTextStyles();
  const shows = (one: Props['part']) => part === 'all' || part === one;
  return (
    <View style={styles.part}>
      {shows('hours') ? <Hours {...props} /> : null}
      {shows('briefing') ? <Briefing {...props} /> : null}
      {part === 'all' ? (
        <Text role="heading" style={texts.label}>
          {t('settings.routePreferences')}
        </Text>
      ) : null}
      {shows('routes') ? <Routes {...props} /> : null}
    </View>
  );
});

function Hours(props: Omit<Props, 'part'>) {
  const { useCustomSchedule, userSchedule, onUpdateDay } = props;
  const texts = useTextStyles();
  return (
    <>
      <TimeRow
        label={t('settings.startOfDay')}
        placeholder="07:30"
        value={props.startTime}
        onChange={props.setStartTime}
      />
      <View style={styles.row}>
        <Text style={[texts.label, styles.fill]}>{t('settings.standardDailyLimit')}</Text>
        <HoursField
          label={t('settings.standardDailyLimit')}
          value={props.defaultHours}
          onChange={props.setDefaultHours}
        />
      </View>
      <SwitchRow
        title={t('settings.customiseDays')}
        value={useCustomSchedule}
        onChange={props.setUseCustomSchedule}
      />
      {useCustomSchedule
        ? userSchedule.map((day) => <DayRow key={day.day_of_week} day={day} onUpdate={onUpdateDay} />)
        : null}
    </>
  );
}

function DayRow({ day, onUpdate }: { day: ScheduleDay; onUpdate: Props['onUpdateDay'] }) {
  const { day_of_week, is_active, hours } = day;
  const themed = useThemedStyles(makeStyles);
  const isTextLarge = useWindowDimensions().fontScale > 1;
  const name = capitalized(nameOfWeekday(day_of_week, 'long'));
  return (
    <View style={styles.row}>
      <Text style={[themed.day, !is_active && themed.dayOff]}>
        {isTextLarge ? capitalized(nameOfWeekday(day_of_week, 'short')) : name}
      </Text>
      <HoursField
        label={`${name}, ${t('onboarding.hours')}`}
        value={hours}
        editable={is_active}
        onChange={(text) => onUpdate(day_of_week, 'hours', text)}
      />
      <Pressable
        role="switch"
        aria-label={name}
        aria-checked={is_active}
        onPress={() => onUpdate(day_of_week, 'is_active', !is_active)}
        style={styles.switch}
      >
        <SwitchMark isOn={is_active} />
      </Pressable>
    </View>
  );
}

interface FieldProps {
  label: string;
  value: string;
  editable?: boolean;
  onChange: (text: string) => void;
}

function HoursField({ label, value, editable, onChange }: FieldProps) {
  // Keeps the text as typed until the field is left: a save replaces an empty or invalid text with the hours it stored.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <View style={styles.field}>
      <Field
        label={label}
        placeholder=""
        inputMode="decimal"
        maxLength={4}
        after={t('onboarding.hours')}
        editable={editable}
        value={typed ?? value}
        onChangeText={(text) => {
          setTyped(text);
          onChange(text);
        }}
        onBlur={() => setTyped(null)}
      />
    </View>
  );
}

function TimeRow({ label, placeholder, value, onChange }: FieldProps & { placeholder: string }) {
  const texts = useTextStyles();
  function leave() {
    const time = normalizeClockInput(value);
    if (time && time !== value) onChange(time);
  }
  return (
    <View style={styles.row}>
      <Text style={[texts.label, styles.fill]}>{label}</Text>
      <View style={styles.field}>
        <Field
          label={label}
          placeholder={placeholder}
          autoCapitalize="none"
          maxLength={7}
          value={value}
          onChangeText={onChange}
          onBlur={leave}
        />
      </View>
    </View>
  );
}

const Briefing = ({
  briefingEnabled,
  setBriefingEnabled,
  briefingTime,
  setBriefingTime,
}: Omit<Props, 'part'>) => (
  <>
    <SwitchRow
      title={t('settings.morningBriefing')}
      hint={t('settings.morningBriefingSub')}
      value={briefingEnabled}
      onChange={setBriefingEnabled}
    />
    {briefingEnabled ? (
      <TimeRow
        label={t('settings.briefingTime')}
        placeholder="06:00"
        value={briefingTime}
        onChange={setBriefingTime}
      />
    ) : null}
  </>
);

function Routes({ profile, setProfile }: Pick<Props, 'profile' | 'setProfile'>) {
  const texts = useTextStyles();
  const direction = (optimize_direction: ProfileForm['optimize_direction'], label: string) => (
    <Chip
      label={label}
      selected={profile.optimize_direction === optimize_direction}
      onPress={() => setProfile((old) => ({ ...old, optimize_direction }))}
    />
  );
  return (
    <>
      <Text style={texts.label}>{t('settings.startOrFinishCloseToHome')}</Text>
      <Text style={texts.hint}>{t('settings.startOrFinishCloseToHomeDesc')}</Text>
      <ChipRow label={t('settings.startOrFinishCloseToHome')}>
        {direction('farthest', t('settings.finishCloseToHome'))}
        {direction('nearest', t('settings.startCloseToHome'))}
      </ChipRow>
      <SwitchRow
        title={t('settings.automaticClustering')}
        hint={t('settings.automaticClusteringDesc')}
        value={profile.auto_clustering_enabled}
        onChange={(auto_clustering_enabled) => setProfile((old) => ({ ...old, auto_clustering_enabled }))}
      />
    </>
  );
}

const styles = StyleSheet.create({
  part: { gap: Spacing.sm },
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  fill: { flex: 1 },
  // Leaves room for the switch and a weekday with a long name.
  field: { width: 112, minWidth: 88, flexShrink: 1 },
  switch: { minHeight: 48, justifyContent: 'center' },
});

const makeStyles = (colors: ThemePalette) => {
  const day = { ...textStyles(colors).label, flexGrow: 1 };
  return StyleSheet.create({ day, dayOff: { color: colors.textSecondary } });
};
