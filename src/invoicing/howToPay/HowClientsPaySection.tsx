/*
 * Draws a switch for each payment method and, while it is on, its fields and its error. It keeps
 * no state: an edit goes through `change`, which hands the parent a whole new value, and the
 * parent must pass that back as `value` for it to show. `methods` describes the labels and inputs,
 * and `row` turns a description into views, in the order of `PAYMENT_METHOD_ORDER`.
 */
import { memo } from 'react';
import { StyleSheet, Text, type TextInputProps, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import {
  hasUsableInstructions,
  type InstructedMethod,
  PAYMENT_METHOD_ORDER,
} from '../../../supabase/functions/_shared/invoices/instructions';
import { type InstructionErrors, isOn, type PaymentInstructions, textOf } from './instructions';

interface Props {
  value: PaymentInstructions;
  onChange: (value: PaymentInstructions) => void;
  businessName?: string | null;
  /**
   * Hides the warning that nothing is set up, even if no method is usable, and picks the closing
   * text.
   */
  stripeOn: boolean;
  /**
   * An error appears only while its method is on, since it is drawn among the method's details.
   */
  errors?: InstructionErrors;
  /** Shows only the methods, without the texts around them. */
  compact?: boolean;
}

interface MethodField {
  /**
   * The key within the method's object, such as `payable_to` in `value.check`. It is a plain
   * string, so the compiler accepts a misspelt one, and `normalizePaymentInstructions` would then
   * drop the text.
   */
  name: string;
  label: TextKey;
  input: TextInputProps;
}

/**
 * A function and not a constant, because `t` translates the placeholders at the time of the call.
 * Labels and hints stay keys until `row` draws them.
 */
const methods = (): Record<InstructedMethod, { label: TextKey; hint?: TextKey; fields: MethodField[] }> => ({
  zelle: {
    label: 'howToPay.zelle',
    fields: [
      {
        name: 'to',
        label: 'howToPay.zelleField',
        input: { placeholder: t('howToPay.zellePlaceholder'), inputMode: 'email' },
      },
    ],
  },
  venmo: {
    label: 'howToPay.venmo',
    fields: [{ name: 'handle', label: 'howToPay.venmoField', input: { placeholder: '@jess-lawns' } }],
  },
  cash_app: {
    label: 'howToPay.cashApp',
    fields: [{ name: 'tag', label: 'howToPay.cashAppField', input: { placeholder: '$JessLawns' } }],
  },
  check: {
    label: 'howToPay.check',
    fields: [
      {
        name: 'payable_to',
        label: 'howToPay.checkPayable',
        input: { placeholder: '', autoCapitalize: 'words' },
      },
      {
        name: 'mail_to',
        label: 'howToPay.checkMail',
        input: { placeholder: t('howToPay.checkMailPlaceholder'), autoCapitalize: 'words' },
      },
    ],
  },
  cash: { label: 'howToPay.cash', hint: 'howToPay.cashHelper', fields: [] },
});

/** The editor of the payment instructions. Its parent checks and saves them. */
export const HowClientsPaySection = memo(function HowClientsPaySection(props: Props) {
  const { value, onChange, businessName, stripeOn, errors, compact } = props;
  // A change of language alters no prop, so `memo` would keep the old texts; a redraw has to come
  // from a hook.
  useLanguage();
  const styles = useThemedStyles(makeStyles);

  // Copies the other methods and the method's own other fields, so an edit replaces only what it
  // names. Spreading an untouched, undefined method adds nothing.
  const change = (method: InstructedMethod, fields: object) =>
    onChange({ ...value, [method]: { ...value[method], ...fields } });

  function turn(method: InstructedMethod, on: boolean) {
    // A blank payee starts as the business name: `'Jess Mows '` gives `payable_to: 'Jess Mows'`.
    // Both fields go in one change, because a second call would start from the same old `value`
    // and undo the first. Switching off sends only `on`, which keeps the typed texts.
    const lacksPayee = on && method === 'check' && !textOf(value.check?.payable_to).trim();
    change(method, lacksPayee ? { on, payable_to: businessName?.trim() ?? '' } : { on });
  }

  // Called as a function. As a component it would be a new type on each render, and React would
  // remount the fields, which would lose focus during typing.
  function row(method: InstructedMethod) {
    const { label, hint, fields } = methods()[method];
    const typed: Record<string, unknown> = value[method] ?? {};
    const error = errors?.[method];
    // In `Field`, `autoCapitalize` stands before the spread so that the check's fields can replace
    // it with `words`.
    return (
      <View key={method} style={styles.section}>
        <SwitchRow title={t(label)} value={isOn(typed)} onChange={(on) => turn(method, on)} />
        {isOn(typed) ? (
          <View style={styles.details}>
            {hint ? <Text style={styles.hint}>{t(hint)}</Text> : null}
            {fields.map((field) => (
              <View key={field.name} style={styles.field}>
                <Text style={styles.hint}>{t(field.label)}</Text>
                <Field
                  label={t(field.label)}
                  autoCapitalize="none"
                  {...field.input}
                  value={textOf(typed[field.name])}
                  onChangeText={(text) => change(method, { [field.name]: text })}
                />
              </View>
            ))}
            <InlineError message={error && t(error)} />
          </View>
        ) : null}
      </View>
    );
  }

  const rows = PAYMENT_METHOD_ORDER.map(row);
  if (compact) return <View style={styles.section}>{rows}</View>;
  return (
    <View style={styles.section}>
      <Text role="heading" style={styles.title}>
        {t('howToPay.title')}
      </Text>
      <Text style={styles.hint}>{t('howToPay.sub')}</Text>
      {stripeOn || hasUsableInstructions(value) ? null : (
        <Text style={styles.warning}>{t('howToPay.nothingYet')}</Text>
      )}
      {rows}
      <Text style={styles.hint}>{t(stripeOn ? 'howToPay.cardOn' : 'howToPay.cardOff')}</Text>
    </View>
  );
});

const makeStyles = (colors: ThemePalette) => {
  const { title, hint } = textStyles(colors);
  return StyleSheet.create({
    title,
    hint,
    warning: { ...hint, color: colors.warningText },
    section: { gap: Spacing.sm },
    details: { gap: Spacing.sm, paddingHorizontal: Spacing.md, paddingBottom: Spacing.sm },
    field: { gap: Spacing.xs },
  });
};
