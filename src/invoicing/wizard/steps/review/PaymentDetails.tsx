/*
 * Shows how the client can pay and, for the owner, the editors for it. Anyone else gets a one-line
 * summary with a remark that the owner sets this. The editors depend on `rail`: if it has
 * `howToPay`, they show the section for that, otherwise a hint about the bank details. Changes go
 * straight to the callbacks in the props; nothing is saved here.
 */
import { useState } from 'react';
import { StyleSheet, Text, type TextInputProps, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { HowClientsPaySection } from '../../../howToPay/HowClientsPaySection';
import { type BankDetails, isBankComplete, type PaymentRail } from '../../../howToPay/rail';
import type { Pricing } from '../pricing';
import { paymentSummary } from './rowTexts';
import type { ReviewPayment } from './types';

interface Props extends ReviewPayment, Pick<Pricing, 'country' | 'cardsOff'> {
  businessName?: string | null;
  /** The invoice said nothing about paying when the review opened. */
  isSetup: boolean;
}

/** How the client pays. Only the owner can change it. */
export function PaymentDetails(props: Props) {
  const { rail, cardsOff } = props;
  const texts = useTextStyles();
  return (
    <View style={styles.block}>
      <Text role="heading" style={texts.label}>
        {t('invoiceWizard.advPayment')}
      </Text>
      {rail.owner ? (
        <Editors {...props} />
      ) : (
        <Text style={texts.hint}>
          {`${paymentSummary(rail, cardsOff)} · ${t('invoiceWizard.payRowSetByOwner')}`}
        </Text>
      )}
    </View>
  );
}

/**
 * With `howToPay`, the bank fields appear only if the bank details were complete when this was
 * mounted; without it, they are there from the start. The body of a closed row is unmounted, so
 * opening the row again takes a fresh look at the bank details.
 */
function Editors({ rail, isSetup, ...props }: Props) {
  const { howToPay, bank, stripe } = rail;
  const texts = useTextStyles();
  // Emptying a field to retype it must not take the fields away.
  const [hadBank] = useState(isBankComplete(bank));

  // A plain function, not a component: a component defined in here would be a new type at each
  // render, and its field would lose the focus while the owner types. The visible label is hidden
  // from screen readers because the field carries the same one. A change sends all the bank
  // details, with one of them replaced.
  const bankField = (name: keyof BankDetails, label: string, input: TextInputProps) => (
    <View style={styles.field}>
      <Text aria-hidden style={texts.hint}>
        {label}
      </Text>
      <Field
        {...input}
        label={label}
        placeholder=""
        value={bank[name]}
        onChangeText={(text) => props.onChangeBank({ ...bank, [name]: text })}
      />
    </View>
  );

  return (
    <>
      {isSetup ? (
        <Text style={texts.hint}>{t(howToPay ? 'howToPay.rowHint' : 'invoiceWizard.railSetupBody')}</Text>
      ) : null}
      {howToPay ? (
        <HowClientsPaySection
          compact
          value={howToPay}
          businessName={props.businessName}
          stripeOn={stripe}
          onChange={props.onChangeHowToPay}
        />
      ) : (
        <Text style={texts.hint}>{bankHint(rail)}</Text>
      )}
      {!howToPay || hadBank ? (
        <>
          {bankField('bankName', t('onboarding.bankName'), { autoCapitalize: 'words' })}
          {bankField('branch', branchLabel(props.country), { inputMode: 'numeric' })}
          {bankField('account', t('onboarding.accountNumber'), { inputMode: 'numeric' })}
          {bank.payId ? <Text style={texts.hint}>{`PayID: ${bank.payId}`}</Text> : null}
        </>
      ) : null}
      {stripe ? null : (
        <LinkButton
          icon="card-outline"
          label={t('invoiceWizard.railAddCards')}
          onPress={() => props.onAddCardPayments()}
        />
      )}
    </>
  );
}

/**
 * Complete bank details come first, whether or not `stripe` is on. If they are incomplete, they
 * are optional with `stripe` and needed without it.
 */
function bankHint({ bank, stripe }: PaymentRail): string {
  if (isBankComplete(bank)) return t('invoiceWizard.railBankOn');
  return t(stripe ? 'invoiceWizard.railBankOptional' : 'invoiceWizard.railBankNeeded');
}

/**
 * A missing country gets the general label, like any country not named here.
 */
function branchLabel(country: string | null): string {
  if (country === 'AU') return 'BSB';
  if (country === 'GB') return t('onboarding.sortCode');
  return t(country === 'US' || country === 'CA' ? 'onboarding.routingNumber' : 'onboarding.routingBranch');
}

const styles = StyleSheet.create({ block: { gap: Spacing.sm }, field: { gap: 2 } });
