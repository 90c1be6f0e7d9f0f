import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { ChoiceMark } from '@/app/ui/ChoiceMark';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
import { Notice } from '@/app/ui/Notice';
import { useTextStyles } from '@/app/ui/textStyles';
import { pickRowStyle, Spacing, useTheme } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import type { ProfileForm } from '../types';
import { type FormProps, Labelled } from '../ui/fields';
import { readNotifyDay, readReminderDays } from './reminderFigures';

type Cadence = ProfileForm['reminder_cadence'];

const CADENCES: [cadence: Cadence | 'off', title: TextKey, detail: TextKey][] = [
  ['off', 'settings.notifCadenceOffTitle', 'settings.notifCadenceOffDesc'],
  ['gentle', 'settings.notifCadenceGentleTitle', 'settings.notifCadenceGentleDesc'],
  ['standard', 'settings.notifCadenceStandardTitle', 'settings.notifCadenceStandardDesc'],
  ['advanced', 'settings.notifCadenceAdvancedTitle', 'settings.notifCadenceAdvancedDesc'],
];

export interface ReminderProps extends FormProps {
  /** Invoices name no way to pay them, so no reminder goes out. */
  remindersBlocked?: boolean;
  onAddHowToPay?: () => void;
}

/** When clients are reminded of an unpaid invoice, and when the owner learns of it. */
export function PaymentReminders({ remindersBlocked, onAddHowToPay, ...form }: ReminderProps) {
  const texts = useTextStyles();
  const { profile, setProfile } = form;
  const chosen = profile.reminder_enabled ? profile.reminder_cadence : 'off';

  const choose = (cadence: Cadence | 'off') =>
    setProfile((old) =>
      cadence === 'off'
        ? { ...old, reminder_enabled: false }
        : { ...old, reminder_enabled: true, reminder_cadence: cadence },
    );

  return (
    <View style={styles.section}>
      <Text style={texts.hint}>{t('settings.notifPaymentRemindersDesc')}</Text>
      {remindersBlocked ? <Notice tone="warning" text={t('howToPay.remindersBlocked')} /> : null}
      {remindersBlocked && onAddHowToPay ? (
        <LinkButton
          label={t('howToPay.addHowClientsPay')}
          testID="reminders-add-how-to-pay"
          onPress={onAddHowToPay}
        />
      ) : null}
      <View role="radiogroup" aria-label={t('settings.notifPaymentRemindersTitle')} style={styles.cards}>
        {CADENCES.map(([cadence, title, detail]) => (
          <CadenceCard
            key={cadence}
            title={t(title)}
            detail={t(detail)}
            isChosen={cadence === chosen}
            onPress={() => choose(cadence)}
          />
        ))}
      </View>
      {chosen === 'advanced' ? <ReminderDays {...form} /> : null}
      {chosen === 'off' ? (
        <Notice tone="warning" text={t('settings.notifRemindersOffWarning')} />
      ) : (
        <NotifyDay {...form} />
      )}
    </View>
  );
}

interface CardProps {
  title: string;
  detail: string;
  isChosen: boolean;
  onPress: () => void;
}

function CadenceCard({ title, detail, isChosen, onPress }: CardProps) {
  const texts = useTextStyles();
  const { primary, border, textSecondary } = useTheme();
  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      onPress={onPress}
      style={({ pressed }) => [
        styles.card,
        { borderColor: isChosen ? primary : border },
        pressed && styles.pressed,
      ]}
    >
      <ChoiceMark role="radio" isOn={isChosen} />
      <View style={styles.words}>
        <Text style={[texts.label, !isChosen && { color: textSecondary }]}>{title}</Text>
        <Text style={texts.hint}>{detail}</Text>
      </View>
    </Pressable>
  );
}

function ReminderDays({ profile, setProfile }: FormProps) {
  const texts = useTextStyles();
  const days = profile.reminder_schedule_days;
  // Keeps the text as typed until the field is left.
  const [typed, setTyped] = useState<string | null>(null);

  function change(text: string): void {
    setTyped(text);
    const read = readReminderDays(text);
    if (read.length) setProfile((old) => ({ ...old, reminder_schedule_days: read }));
  }

  return (
    <Labelled label={t('settings.notifReminderDaysLabel')}>
      <Field
        label={t('settings.notifReminderDaysLabel')}
        placeholder={t('settings.notifReminderDaysPlaceholder')}
        // A keypad with only digits has no separator for the days.
        inputMode="decimal"
        value={typed ?? days.join(', ')}
        onChangeText={change}
        onBlur={() => setTyped(null)}
      />
      <Text style={texts.hint}>{t('settings.notifReminderDaysHint')}</Text>
    </Labelled>
  );
}

function NotifyDay({ profile, setProfile }: FormProps) {
  const texts = useTextStyles();
  const [typed, setTyped] = useState<string | null>(null);

  function take(day: number | null): void {
    if (day !== null) setProfile((old) => ({ ...old, reminder_operator_notify_day: day }));
  }

  return (
    <Labelled label={t('settings.notifyMeWhenUnpaidLabel')}>
      <View style={styles.day}>
        <Field
          label={t('settings.notifyMeWhenUnpaidLabel')}
          placeholder="14"
          inputMode="numeric"
          after={t('settings.notifDaysUnit')}
          value={typed ?? String(profile.reminder_operator_notify_day)}
          onChangeText={(text) => {
            setTyped(text);
            take(readNotifyDay(text));
          }}
          onBlur={() => {
            take(readNotifyDay(typed ?? '', true));
            setTyped(null);
          }}
        />
      </View>
      <Text style={texts.hint}>{t('settings.notifOperatorHint')}</Text>
    </Labelled>
  );
}

const styles = StyleSheet.create({
  section: { gap: Spacing.md },
  cards: { gap: Spacing.sm },
  card: pickRowStyle,
  pressed: { opacity: 0.7 },
  words: { flex: 1, gap: 2 },
  day: { width: 128 },
});
