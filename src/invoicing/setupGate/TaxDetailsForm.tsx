import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { ChosenAddress } from '@/clients/address/places';
import type { Row } from '@/core/database';
import { t, type TextKey } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { confirmInvoiceSetup } from './setupData';
import { TraderAddress } from './TraderAddress';
import { type SetupProblem, startingTaxForm, type TaxForm, validateInvoiceSetup } from './taxSetup';

interface Props {
  business: Row<'profiles'>;
  isSaving: boolean;
  whileSaving: (task: () => Promise<void>) => Promise<void>;
  onSaved: (saved: Row<'profiles'>) => void;
}

const MESSAGES: Record<SetupProblem | 'save', TextKey> = {
  country: 'firstRun.taxRegionError',
  choice: 'firstRun.taxChoiceRequired',
  rate: 'firstRun.taxRateRequired',
  id: 'firstRun.taxIdRequired',
  abn: 'firstRun.taxAbnInvalid',
  save: 'firstRun.taxSaveError',
};

export function TaxDetailsForm({ business, isSaving, whileSaving, onSaved }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [form, setForm] = useState(() => startingTaxForm(business));
  const [home, setHome] = useState<ChosenAddress>();
  const [problem, setProblem] = useState<keyof typeof MESSAGES | null>(null);
  const change = (fields: Partial<TaxForm>) => setForm((before) => ({ ...before, ...fields }));

  const isUs = business.country === 'US';
  const { taxLabel, taxRegistrationLabel } = getTaxConfig(business.country);
  const words = { tax: isUs ? t('firstRun.salesTax') : taxLabel, label: taxRegistrationLabel };
  const question = t('firstRun.taxQuestion', words);
  const rateLabel = t('firstRun.taxRate', words);
  const registrationLabel = t(form.charges && !isUs ? 'firstRun.taxId' : 'firstRun.optionalTaxId', words);

  async function save() {
    const { country, business_abn } = business;
    const found = validateInvoiceSetup(country, form.charges, form.rate, form.registration, business_abn);
    setProblem(found);
    if (!found) await confirmInvoiceSetup(business.id, form, home).then(onSaved, () => setProblem('save'));
  }

  const choice = (charges: boolean, label: string) => (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={form.charges === charges}
      disabled={isSaving}
      onPress={() => {
        change({ charges });
        setProblem(null);
      }}
      style={[styles.choice, form.charges === charges && styles.chosen, isSaving && styles.dimmed]}
    >
      <Icon
        name={form.charges === charges ? 'radio-button-on' : 'radio-button-off'}
        size={22}
        color={styles.label.color}
      />
      <Text style={styles.choiceLabel}>{label}</Text>
    </Pressable>
  );

  return (
    <>
      <Text style={styles.quiet}>{t('firstRun.taxBody', words)}</Text>
      <View role="radiogroup" aria-label={question} style={styles.group}>
        <Text style={styles.label}>{question}</Text>
        {choice(true, t('firstRun.taxYes', words))}
        {choice(false, t('firstRun.taxNo', words))}
      </View>
      {form.charges ? (
        <View style={styles.group}>
          <Text style={styles.label}>{rateLabel}</Text>
          <Field
            label={rateLabel}
            placeholder=""
            inputMode="decimal"
            maxLength={8}
            editable={!isSaving}
            isWrong={problem === 'rate'}
            value={form.rate}
            onChangeText={(rate) => change({ rate })}
          />
        </View>
      ) : null}
      {form.charges === null ? null : (
        <View style={styles.group}>
          <Text style={styles.label}>{registrationLabel}</Text>
          <Field
            label={registrationLabel}
            placeholder=""
            autoCapitalize="characters"
            maxLength={40}
            editable={!isSaving}
            isWrong={problem === 'id' || problem === 'abn'}
            value={form.registration}
            onChangeText={(registration) => change({ registration })}
          />
        </View>
      )}
      {business.country === 'GB' ? (
        <TraderAddress
          address={home?.address ?? business.home_address}
          country={business.country}
          onChange={setHome}
        />
      ) : null}
      <InlineError message={problem && t(MESSAGES[problem], words)} />
      <Button label={t('firstRun.taxSave')} busy={isSaving} onPress={() => void whileSaving(save)} />
    </>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const { quiet, label, body } = textStyles(colors);
  return StyleSheet.create({
    quiet,
    label,
    group: { gap: Spacing.sm },
    choice: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    chosen: { borderColor: colors.textPrimary, backgroundColor: colors.bgTertiary },
    dimmed: { opacity: 0.5 },
    choiceLabel: { ...body, flex: 1 },
  });
};
