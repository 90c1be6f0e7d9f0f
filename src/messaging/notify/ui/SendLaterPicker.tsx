import type { ReactNode } from 'react';
import { Text } from 'react-native';
import type { Temporal } from 'temporal-polyfill';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { normalizeClockInput } from '@/core/businessDay';
import { shortDay } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import {
  next8am,
  outsideSoftHours,
  type PickedTime,
  pickerDays,
  type PlanSummary,
  SEND_LATER_OPTIONS,
  type SendLaterOption,
} from '../sendLater';

interface Props {
  choice: SendLaterOption;
  picked: PickedTime;
  /** The resulting send times. */
  plans: PlanSummary;
  lastVisitDay: string | null;
  /** In the business's zone. */
  now: Temporal.ZonedDateTime;
  /** True in countries where the backend also sends texts at night. */
  warnsOfSoftHours: boolean;
  onChange: (choice: SendLaterOption, picked: PickedTime) => void;
  /** A note on when the messages are sent. */
  children?: ReactNode;
}

export function SendLaterPicker(props: Props) {
  const { choice, picked, plans, now, onChange } = props;
  const texts = useTextStyles();
  const zone = now.timeZoneId;
  const days = pickerDays(props.lastVisitDay, zone, now);
  const times = choice === 'now' ? [null] : plans.times;
  const mayDisturb =
    props.warnsOfSoftHours && choice !== 'next8' && times.some((at) => outsideSoftHours(at ?? now, zone));

  function choose(option: SendLaterOption): void {
    const tomorrowOrToday = days[1] ?? days[0]!;
    onChange(option, option === 'pick' && !picked.day ? { ...picked, day: tomorrowOrToday } : picked);
  }
  const setTime = (time: string) => onChange(choice, { ...picked, time });

  return (
    <Section title={t('sms.whenLabel')}>
      <ChipRow label={t('sms.whenLabel')}>
        {SEND_LATER_OPTIONS.map((option) => (
          <Chip
            key={option}
            label={labelOf(option, now)}
            selected={option === choice}
            onPress={() => choose(option)}
          />
        ))}
      </ChipRow>
      {choice === 'pick' ? (
        <>
          <ChipRow label={t('sms.when.pick')}>
            {days.map((day) => (
              <Chip
                key={day}
                label={shortDay(day)}
                selected={day === picked.day}
                onPress={() => onChange(choice, { ...picked, day })}
              />
            ))}
          </ChipRow>
          <Field
            label={t('sms.pickTimeLabel')}
            placeholder={t('sms.pickTimePlaceholder')}
            keyboardType="numbers-and-punctuation"
            maxLength={7}
            value={picked.time}
            onChangeText={setTime}
            onBlur={() => setTime(normalizeClockInput(picked.time) ?? picked.time)}
          />
        </>
      ) : null}
      {props.children}
      {plans.problem ? (
        <InlineError message={t(`sms.whenProblem.${plans.problem}`)} />
      ) : plans.leftOut ? (
        <Text style={texts.hint}>{tPlural('sms.whenLeftOut', plans.leftOut)}</Text>
      ) : null}
      {mayDisturb ? (
        <>
          <Text style={texts.hint}>{t('sms.softHoursHint')}</Text>
          <ChipRow>
            <Chip label={t('sms.softHoursUse8')} tone="warning" onPress={() => choose('next8')} />
          </ChipRow>
        </>
      ) : null}
    </Section>
  );
}

function labelOf(option: SendLaterOption, now: Temporal.ZonedDateTime): string {
  if (option !== 'next8') return t(`sms.when.${option}`);
  return t(next8am(now.timeZoneId, now).day === now.day ? 'sms.whenToday8' : 'sms.whenTomorrow8');
}
