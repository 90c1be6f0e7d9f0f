import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { Sheet } from '@/app/ui/Sheet';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { Spacing } from '@/app/ui/theme';
import { getCachedCountry } from '@/core/identity';
import { withDecimalPoint } from '@/core/money';
import { generateLocalUuid } from '@/core/net';
import { frequencyLabel, t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { type Frequency, PRIMARY_FREQUENCIES } from '../frequencies';
import type { NewService } from './services';

interface FormProps {
  /** The name with which the sheet opens. */
  name: string;
  /** The error for an empty name. */
  nameMissing: string;
  /** Adds the service, and closes the sheet. Can return an error for the sheet to show. */
  onSave: (service: NewService) => Promise<string | void>;
  onClose: () => void;
}

interface Props extends FormProps {
  visible: boolean;
  title: string;
}

export const AddServiceSheet = ({ visible, title, ...form }: Props) => (
  <Sheet visible={visible} title={title} keyboardAware ownCloseButton onClose={form.onClose}>
    <Form {...form} />
  </Sheet>
);

/** Mounted only while the sheet is open, which resets the fields. */
function Form({ name: firstName, nameMissing, onSave, onClose }: FormProps) {
  // If the server's answer gets lost and the user saves again, the same id prevents a second service.
  const [id] = useState(generateLocalUuid);
  const [name, setName] = useState(firstName);
  const [price, setPrice] = useState('');
  const [minutes, setMinutes] = useState('');
  const [frequency, setFrequency] = useState<Frequency | null>(null);
  const [isOneOff, setIsOneOff] = useState(false);
  const [error, setError] = useState('');
  const [isSaving, setIsSaving] = useState(false);

  async function save(): Promise<void> {
    const service_name = name.trim();
    setError(service_name ? '' : nameMissing);
    if (!service_name) return;
    setIsSaving(true);
    const failure = await onSave({
      id,
      service_name,
      default_price: numberOrNull(price),
      duration_minutes: numberOrNull(minutes),
      default_frequency: isOneOff ? null : frequency,
      is_one_off: isOneOff,
    });
    setError(failure || '');
    setIsSaving(false);
  }

  return (
    <View style={styles.form}>
      <InlineError variant="banner" message={error} />
      <Field
        label={t('quickAdd.name')}
        autoFocus
        autoCapitalize="sentences"
        value={name}
        onChangeText={(text) => {
          setName(text);
          setError('');
        }}
      />
      <View style={styles.row}>
        <View style={styles.half}>
          <Field
            label={t('quickAdd.price')}
            before={getCurrencySymbol(getCachedCountry())}
            inputMode="decimal"
            value={price}
            onChangeText={setPrice}
          />
        </View>
        <View style={styles.half}>
          <Field
            label={t('quickAdd.duration')}
            after={t('quickAdd.minutes')}
            inputMode="numeric"
            value={minutes}
            onChangeText={setMinutes}
          />
        </View>
      </View>
      {isOneOff ? null : (
        <Section title={t('quickAdd.defaultFrequency')}>
          <ChipRow label={t('quickAdd.defaultFrequency')}>
            {PRIMARY_FREQUENCIES.map((choice) => (
              <Chip
                key={choice}
                label={frequencyLabel(choice)}
                selected={choice === frequency}
                onPress={() => setFrequency(choice === frequency ? null : choice)}
              />
            ))}
          </ChipRow>
        </Section>
      )}
      <SwitchRow
        title={t('quickAdd.oneOffService')}
        hint={t('quickAdd.oneOffServiceHint')}
        value={isOneOff}
        onChange={(next) => {
          setIsOneOff(next);
          setFrequency(null);
        }}
      />
      <View style={styles.row}>
        <Button variant="quiet" label={t('common.cancel')} onPress={onClose} style={styles.half} />
        <Button
          label={isSaving ? '...' : t('common.save')}
          disabled={isSaving}
          onPress={save}
          style={styles.half}
        />
      </View>
    </View>
  );
}

/** Null for an empty text, and for anything but a number. */
function numberOrNull(text: string): number | null {
  const number = Number(withDecimalPoint(text.trim()).replaceAll(',', '') || NaN);
  return Number.isFinite(number) ? number : null;
}

const styles = StyleSheet.create({
  form: { gap: Spacing.md },
  row: { flexDirection: 'row', gap: Spacing.sm },
  half: { flex: 1 },
});
