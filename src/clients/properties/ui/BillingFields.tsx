/*
 * Draws the billing part of the property editor: contacts, addressee, delivery, card fees and
 * autopay. It keeps no state: the values come from `form`, and an edit is passed up as just the
 * field it concerns. That way the owner can tell touched fields from those that were only filled
 * in.
 */
import { Text } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { EmailField, Field } from '@/app/ui/Field';
import { Section } from '@/app/ui/Section';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, type TextKey } from '@/i18n/messages';
import { PROPERTY_DELIVERIES } from '../addressee';
import type { BillingForm, BillingValues } from '../billingForm';
import { ContactList } from './ContactList';

/**
 * `as const` keeps the exact keys, so that the type checker can match them with the known texts.
 * Each entry of `PROPERTY_DELIVERIES` needs one here.
 */
const DELIVERY_KEYS = {
  both: 'phase5b.delivery_both',
  email: 'phase5b.delivery_email',
  share: 'phase5b.delivery_share',
  sms: 'phase5b.delivery_sms',
} as const;

interface Props {
  form: BillingForm;
  /**
   * If false, the card fee choice is hidden, but its value in the form isn't changed.
   */
  mayPassFees: boolean;
  onChange: (fields: Partial<BillingValues>) => void;
}

export function BillingFields({ form, mayPassFees, onChange }: Props) {
  const texts = useTextStyles();
  // Changes win over what was filled in, even when empty: a filled name 'Strata 12' with the
  // change '' shows an empty field.
  const values = { ...form.filled, ...form.changes };
  return (
    <>
      <Section title={t('phase5b.contact')}>
        <Text style={texts.hint}>{t('phase5b.contactHint')}</Text>
        <ContactList kind="phone" list={values.phones} onChange={(phones) => onChange({ phones })} />
        <ContactList kind="email" list={values.emails} onChange={(emails) => onChange({ emails })} />
      </Section>
      <Section title={t('phase5b.billing')}>
        <Field
          label={t('phase5b.billingName')}
          value={values.billing_name ?? ''}
          onChangeText={(billing_name) => onChange({ billing_name })}
        />
        <EmailField
          label={t('phase5b.billingEmail')}
          value={values.invoice_email ?? ''}
          onChangeText={(invoice_email) => onChange({ invoice_email })}
        />
      </Section>
      <Choices
        title={t('phase5b.delivery')}
        choices={PROPERTY_DELIVERIES.map((delivery) => [delivery, DELIVERY_KEYS[delivery]])}
        value={values.invoice_delivery}
        onChange={(invoice_delivery) => onChange({ invoice_delivery })}
      />
      {mayPassFees ? (
        <Choices
          title={t('phase5b.cardFees')}
          choices={[
            [true, 'phase5b.passFees'],
            [false, 'phase5b.absorbFees'],
          ]}
          value={values.pass_fees}
          onChange={(pass_fees) => onChange({ pass_fees })}
        />
      ) : null}
      <SwitchRow
        title={t('phase5b.autopay')}
        hint={t('phase5b.autopayHint')}
        value={values.autopay_enabled}
        onChange={(autopay_enabled) => onChange({ autopay_enabled })}
      />
    </>
  );
}

interface ChoicesProps<Value> {
  title: string;
  /**
   * The label key is also the React key of the chip, so it must not occur twice in one list.
   */
  choices: [value: Value, labelKey: TextKey][];
  /** Null uses the client's setting. */
  value: Value | null;
  onChange: (value: Value | null) => void;
}

/**
 * The comma in `<Value,>` keeps TSX from reading it as a tag. Values are compared strictly, so
 * null selects "same as client" while false selects its own chip.
 */
const Choices = <Value,>({ title, choices, value, onChange }: ChoicesProps<Value>) => (
  <Section title={title}>
    <ChipRow label={title}>
      <Chip label={t('phase5b.sameAsClient')} selected={value === null} onPress={() => onChange(null)} />
      {choices.map(([choice, labelKey]) => (
        <Chip
          key={labelKey}
          label={t(labelKey)}
          selected={value === choice}
          onPress={() => onChange(choice)}
        />
      ))}
    </ChipRow>
  </Section>
);
