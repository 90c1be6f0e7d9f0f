import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { noSurcharge } from '../../../../supabase/functions/_shared/fees/surcharge';
import { INVOICE_DELIVERIES, invoiceDeliveryLabel } from '../../invoiceDelivery';
import { chosenPaymentLabel, usualPaymentLabel } from '../../usualPayment';
import type { ClientSave } from '../../saving/useAddClientSave';
import { AuSurchargeNote } from '../AuSurchargeNote';
import type { ClientForm } from '../useAddClientForm';
import type { InvoiceChoices } from '../useInvoiceChoices';
import type { ClientValues } from '../values';
import { ChoiceRow } from './ChoiceRow';
import { EMAIL_INPUT, FormField } from './FormField';

export function DetailsToggle({ isOpen, onToggle }: { isOpen: boolean; onToggle: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable role="button" aria-expanded={isOpen} onPress={onToggle} style={styles.toggle}>
      <Text style={styles.title}>{t('clientForm.moreDetails')}</Text>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.title.color} />
    </Pressable>
  );
}

type NameOf<Value> = {
  [Name in keyof ClientValues]: ClientValues[Name] extends Value ? Name : never;
}[keyof ClientValues];

/** Connects a field, or a switch, with one of the form's values. */
const textOf = ({ values, change }: ClientForm, name: NameOf<string>) => ({
  value: values[name],
  onChangeText: (text: string) => change({ [name]: text }),
});
const flagOf = ({ values, change }: ClientForm, name: NameOf<boolean>) => ({
  value: values[name],
  onChange: (isOn: boolean) => change({ [name]: isOn }),
});

interface Props {
  form: ClientForm;
  save: ClientSave;
  choices: InvoiceChoices;
  opensOnLimit?: boolean;
}

/** Fields that most clients don't need. */
export const DetailsSection = (props: Props) => (
  <>
    <Texts {...props} />
    <Invoicing {...props} />
    <Charging {...props} />
  </>
);

const Texts = ({ form, save }: Props) => (
  <>
    <FormField
      {...EMAIL_INPUT}
      {...textOf(form, 'ccEmail')}
      label={t('clientForm.ccEmail')}
      aside={t('clientForm.ccHint')}
      placeholder="office@example.com"
      problem={save.ccEmailError ? save.problem : null}
    />
    <FormField
      {...textOf(form, 'notes')}
      label={t('clientForm.notes')}
      placeholder={t('clientForm.notesPlaceholder')}
      autoCorrect
      lines={3}
      maxLength={500}
    />
    <FormField
      {...textOf(form, 'invoiceComment')}
      label={t('clientForm.invoiceComment')}
      placeholder={t('clientForm.invoiceCommentPlaceholder')}
      autoCorrect
      lines={2}
      maxLength={300}
    />
    <FormField
      {...textOf(form, 'invoiceName')}
      label={t('client.invoiceRecipientName')}
      placeholder={t('client.invoiceRecipientPlaceholder')}
      autoCapitalize="words"
    />
    <FormField
      {...EMAIL_INPUT}
      {...textOf(form, 'invoiceEmail')}
      label={t('client.invoiceEmailLabel')}
      placeholder={t('client.invoiceEmailPlaceholder')}
    />
    <FormField
      {...textOf(form, 'referenceNumber')}
      label={t('client.referenceNumber')}
      placeholder={t('client.referenceNumberPlaceholder')}
    />
  </>
);

function Invoicing({ form, choices }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { values, change } = form;
  return (
    <View style={styles.rows}>
      <SwitchRow {...flagOf(form, 'showServiceDate')} title={t('client.includeServiceDate')} />
      {choices.invoiceDeliverySupported ? (
        <ChoiceRow
          title={t('client.sendInvoicesBy')}
          icon="paper-plane-outline"
          shown={invoiceDeliveryLabel(values.invoiceDelivery)}
          choices={INVOICE_DELIVERIES}
          labelOf={invoiceDeliveryLabel}
          onChange={(invoiceDelivery) => change({ invoiceDelivery })}
        />
      ) : null}
      {choices.usualPaymentSupported ? (
        <ChoiceRow
          title={t('howToPay.usuallyPaysBy')}
          icon="wallet-outline"
          shown={chosenPaymentLabel(values.usualPaymentMethod, choices.paymentChoices)}
          choices={[...choices.paymentChoices, null]}
          labelOf={usualPaymentLabel}
          onChange={(usualPaymentMethod) => change({ usualPaymentMethod })}
        />
      ) : null}
    </View>
  );
}

function Charging({ form, save, opensOnLimit }: Props) {
  const styles = useThemedStyles(makeStyles);
  const country = getCachedCountry();
  return (
    <>
      <View style={styles.rows}>
        <FormField
          {...textOf(form, 'autopayLimit')}
          label={t('client.autopayLimit')}
          autoFocus={opensOnLimit}
          before={form.values.autopayLimit ? getCurrencySymbol(country) : undefined}
          placeholder={t('phase5.accountDefault')}
          inputMode="decimal"
        />
        {noSurcharge(country) ? null : (
          <SwitchRow
            {...flagOf(form, 'passFees')}
            title={t('clientForm.passFees')}
            hint={t('clientForm.passFeesSub')}
          />
        )}
        <AuSurchargeNote country={country} />
      </View>
      {form.isGstRegistered ? (
        <FormField
          {...textOf(form, 'clientTaxRate')}
          label={t('clientForm.taxRate')}
          aside={t('clientForm.accountDefault')}
          placeholder={t('clientForm.taxRateExample')}
          inputMode="decimal"
          maxLength={5}
          isNarrow
          problem={save.taxRateError ? save.problem : null}
        />
      ) : null}
      <View style={styles.rows}>
        <SwitchRow
          {...flagOf(form, 'remindersEnabled')}
          title={t('clientForm.reminders')}
          hint={t('clientForm.remindersSub')}
        />
        <SwitchRow
          {...flagOf(form, 'unitBilling')}
          title={t('clientForm.unitBilling')}
          hint={t('clientForm.unitBillingSub')}
        />
        {form.isAuNz && form.isGstRegistered ? (
          <SwitchRow
            {...flagOf(form, 'clientGstFree')}
            title={t('clientForm.gstFree')}
            hint={t('clientForm.gstFreeSub')}
          />
        ) : null}
      </View>
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    toggle: {
      minHeight: 56,
      marginBottom: -Spacing.md,
      flexDirection: 'row',
      alignItems: 'center',
      borderTopWidth: 1,
      borderTopColor: colors.border,
    },
    title: { flex: 1, ...boldText(18), color: colors.textPrimary },
    rows: { gap: 12 },
  });
