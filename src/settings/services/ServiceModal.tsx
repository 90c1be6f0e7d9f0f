/*
 * Draws the sheet in which a service is added or edited. The form's values, its error and the
 * saving state live in `presets`; each control sends the fields it changes through `change`, and
 * the sheet draws the new form. Texts stay as typed until `handleAddService` is pressed, for a new
 * service as well as an old one. The pricing tab decides whether a price field or a list of lines
 * is shown, and the one-off switch decides whether a frequency can be chosen. The one thing kept
 * here is whether the advanced part is unfolded.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { Tabs } from '@/app/ui/Tabs';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { currencySymbol } from '@/core/money';
import { t } from '@/i18n/messages';
import { PRIMARY_FREQUENCIES } from '@/jobs/frequencies';
import type { PresetForm } from './presetForm';
import { UnitLineItemBuilder } from './UnitLineItemBuilder';
import type { ServicePresets } from './useServicePresets';

/**
 * The first of each pair is the value that goes into `form.pricing`, so it must stay one of the
 * `Pricing` values. The second is a text key.
 */
const TABS = [
  ['standard', 'settings.serviceTabStandard'],
  ['unit', 'settings.serviceTabUnitBreakdown'],
] as const;

/** Adds a service to the price list, or changes one. */
export function ServiceModal({ presets }: { presets: ServicePresets }) {
  const { form, isNew, isOpen, close } = presets;
  // The title of an existing service follows the name as it is typed. A name of nothing but spaces
  // counts as empty and gives the general title.
  const title = isNew ? t('onboarding.newService') : form.name.trim() || t('settings.editServiceTitle');
  return (
    <Sheet visible={isOpen} title={title} keyboardAware ownCloseButton maxShare={0.92} onClose={close}>
      <Form presets={presets} />
    </Sheet>
  );
}

function Form({ presets }: { presets: ServicePresets }) {
  // `error` is a text key, or empty when nothing is wrong, which is why it is tested before it is
  // translated.
  const { form, change, isNew, error, clearError, isSaving, handleAddService, close } = presets;
  const texts = useTextStyles();
  return (
    <View style={styles.form}>
      <InlineError variant="banner" message={error && t(error)} />
      <View style={styles.field}>
        <Field
          label={t('settings.serviceNamePlaceholder')}
          value={form.name}
          onChangeText={(name) => {
            change({ name });
            clearError();
          }}
        />
        <Text style={texts.hint}>{t('settings.appearsOnInvoicesHint')}</Text>
      </View>
      <Tabs
        tabs={TABS}
        selected={form.pricing}
        onSelect={(pricing) => {
          // Just the kind of pricing changes. The price, the lines and the notes stay in the form,
          // so a switch back finds them again; `readPreset` leaves out what doesn't belong to the
          // chosen kind. A message such as the one about missing lines fits one tab, so it goes
          // with the switch.
          change({ pricing });
          clearError();
        }}
      />
      {form.pricing === 'unit' ? (
        <UnitPricing form={form} change={change} />
      ) : (
        <StandardPricing form={form} change={change} />
      )}
      <SwitchRow
        title={t('settings.oneOffServiceLabel')}
        hint={t('settings.oneOffServiceModalHint')}
        value={form.isOneOff}
        onChange={(isOneOff) => change(isOneOff ? { isOneOff, frequency: null } : { isOneOff })}
      />
      {form.isOneOff ? null : <FrequencyChoice form={form} change={change} />}
      <Advanced form={form} change={change} />
      <Button
        label={t(isNew ? 'settings.addButtonCaps' : 'settings.saveButtonCaps')}
        busy={isSaving}
        onPress={handleAddService}
      />
      <Button variant="quiet" label={t('common.cancel')} disabled={isSaving} onPress={close} />
    </View>
  );
}

interface PartProps {
  form: PresetForm;
  /**
   * Takes the changed fields alone, not a whole form.
   */
  change: (fields: Partial<PresetForm>) => void;
}

/**
 * Both kinds of pricing edit the same `duration`, so a typed length survives a change of tab. The
 * placeholder differs because an empty field means the usual length for a single price, but the
 * minutes of the lines for unit pricing.
 */
const DurationField = ({ form, change, placeholder }: PartProps & { placeholder: string }) => (
  <Field
    label={t('quickAdd.duration')}
    placeholder={placeholder}
    after={t('common.minutesShort')}
    inputMode="numeric"
    value={form.duration}
    onChangeText={(duration) => change({ duration })}
  />
);

const StandardPricing = ({ form, change }: PartProps) => (
  <View style={styles.row}>
    <View style={styles.half}>
      <Field
        label={t('quickAdd.price')}
        before={currencySymbol()}
        inputMode="decimal"
        value={form.price}
        onChangeText={(price) => change({ price })}
      />
    </View>
    <View style={styles.half}>
      <DurationField form={form} change={change} placeholder={t('quickAdd.duration')} />
    </View>
  </View>
);

/**
 * There is no price field here, since the price is the sum of the lines. A typed length above 0
 * wins over the minutes of the lines.
 */
function UnitPricing({ form, change }: PartProps) {
  const texts = useTextStyles();
  return (
    <>
      <Text style={texts.hint}>{t('settings.unitDefaultsHint')}</Text>
      <UnitLineItemBuilder items={form.lines} onChange={(lines) => change({ lines })} />
      <View style={styles.field}>
        <Text style={texts.label}>{t('settings.totalJobDuration')}</Text>
        <DurationField form={form} change={change} placeholder={t('settings.autoFromLineItems')} />
        <Text style={texts.hint}>{t('settings.unitDurationHint')}</Text>
      </View>
      <View style={styles.field}>
        <Text style={texts.label}>{t('settings.serviceDescriptionLabel')}</Text>
        <Field
          label={t('settings.serviceDescriptionLabel')}
          placeholder={t('settings.serviceBreakdownPlaceholder')}
          lines={3}
          value={form.notes}
          onChangeText={(notes) => change({ notes })}
        />
        <Text style={texts.hint}>{t('settings.serviceDescriptionHint')}</Text>
      </View>
    </>
  );
}

/**
 * Hidden for a one-off service. Turning that switch on also sets `frequency` to null, so after
 * turning it off again the pill for no default is the selected one.
 */
function FrequencyChoice({ form, change }: PartProps) {
  const texts = useTextStyles();
  // Null stands for no default and is compared like the other values. A stored frequency that
  // isn't among `PRIMARY_FREQUENCIES` selects no pill, and stays in the form until one is pressed.
  const pill = (frequency: string | null, label: string) => (
    <Chip
      key={label}
      label={label}
      selected={form.frequency === frequency}
      onPress={() => change({ frequency })}
    />
  );
  return (
    <View style={styles.field}>
      <Text style={texts.label}>{t('settings.prefillFrequencyLabel')}</Text>
      <Text style={texts.hint}>{t('settings.prefillFrequencyHint')}</Text>
      <ChipRow label={t('settings.prefillFrequencyLabel')}>
        {pill(null, t('settings.noDefaultFrequency'))}
        {PRIMARY_FREQUENCIES.map((frequency) => pill(frequency, frequency))}
      </ChipRow>
    </View>
  );
}

function Advanced({ form, change }: PartProps) {
  const texts = useTextStyles();
  const { isHighVolume } = form;
  // The switch gives just the starting state. Turning high volume off later doesn't fold the part
  // away while the owner is using it.
  const [isOpen, setIsOpen] = useState(isHighVolume);
  return (
    <View>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        onPress={() => setIsOpen(!isOpen)}
        style={styles.advanced}
      >
        <Text style={texts.label}>
          {t('settings.advancedLabel')}
          {isHighVolume ? t('settings.hvOnSuffix') : ''}
        </Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={texts.hint.color} />
      </Pressable>
      {isOpen ? (
        <SwitchRow
          title={t('onboarding.highVolume')}
          hint={t('settings.highVolumeModalSub')}
          value={isHighVolume}
          onChange={(next) => change({ isHighVolume: next })}
        />
      ) : null}
    </View>
  );
}

/**
 * The two halves share the row equally. The minimum height keeps the advanced heading easy to tap.
 */
const styles = StyleSheet.create({
  form: { gap: Spacing.md },
  field: { gap: Spacing.xs },
  row: { flexDirection: 'row', gap: Spacing.sm },
  half: { flex: 1 },
  advanced: { minHeight: 48, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
});
