/*
 * Draws the last step of telling which invoice or invoices a payment paid: the confirming buttons
 * and the warnings that go with them. Everything is worked out anew from `answer` and `choices` on
 * each render, with the rules of `./choices`, and no state is kept here. The outcome goes to
 * `onConfirm`, whose last argument carries what a plain confirmation lacks: a difference, a payer
 * override or several invoices.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t, type TextKey } from '@/i18n/messages';
import { canBeBankFee } from '../../../../supabase/functions/_shared/bank/differences';
import type { DifferenceKind } from '../../../../supabase/functions/_shared/bank/types';
import type { FeedInvoice, FeedPayment } from '../../types';
import { feedMoney } from '../feedTexts';
import {
  whyKindRefused,
  fitsPayer,
  gapKinds,
  gapOf,
  isOtherPayers,
  isTooMuch,
  pickedOf,
  splitOf,
  tickedOf,
} from './choices';
import { payersText } from './payersText';
import type { PickerProps } from './WhoPaidPicker';

/** Confirms the picked invoice. If the amounts differ, each possible explanation has a button. */
export function ConfirmOne({ answer, choices, isBusy, onConfirm }: PickerProps) {
  const { payment } = answer;
  const paid = payment.amountMinor;
  // Both are needed, so a remembered tick has no effect where the choices don't allow it.
  const remembers = choices.canRemember && answer.remembers;
  const picked = pickedOf(answer, choices);
  if (!picked) return <Button disabled label={t('bankFeed.confirm')} onPress={() => {}} />;
  // Comes before the kinds and offers no button, so such a pick can't be confirmed here.
  if (isTooMuch(paid, picked)) return <Warning text={t('bankFeed.tipOverCap')} />;

  const kinds = gapKinds(paid, picked);
  // Returns one button for each kind, so the payer check further down is reached only if there are
  // none.
  if (kinds.length) {
    // The sign is dropped: gaps of -500 and 500 both send 500, and `kind` tells what the
    // difference was.
    const cents = Math.abs(gapOf(paid, picked));
    return kinds.map((kind) => {
      // Null if the kind is allowed, otherwise the key of the text that says why not. A refused
      // kind stays visible but disabled, with that text as its hint.
      const closed = whyKindRefused(kind, paid, picked, choices);
      // Changes only the wording. The kind that is sent remains `bank_fee`.
      const isPart = kind === 'bank_fee' && !canBeBankFee(paid, picked.faceMinor);
      const { label, result } = isPart ? PART : KINDS[kind];
      return (
        <KindButton
          key={kind}
          label={t(label)}
          hint={closed ? t(closed) : resultText(result, payment, picked)}
          disabled={isBusy || closed !== null}
          onPress={() => onConfirm(picked.id, remembers, { difference: { kind, cents } })}
        />
      );
    });
  }
  if (!isOtherPayers(paid, picked, choices))
    return (
      <Button
        label={t('bankFeed.confirm')}
        disabled={isBusy}
        onPress={() => onConfirm(picked.id, remembers)}
      />
    );
  // From here the payment matches the invoice but not its usual payer. Confirming sends
  // `payerOverride`, and false instead of `remembers`, so the exception isn't sent as something to
  // remember even if that was ticked.
  const client = picked.clientName || t('client.unnamedClient');
  return (
    <>
      <Warning text={t('bankFeed.payerOverrideConfirm', { usual: payersText(choices), client })} />
      <Button
        label={t('bankFeed.confirm')}
        disabled={isBusy}
        onPress={() => onConfirm(picked.id, false, { payerOverride: true })}
      />
    </>
  );
}

const KINDS: Record<DifferenceKind, { label: TextKey; result: TextKey }> = {
  bank_fee: { label: 'bankFeed.choiceBankFee', result: 'bankFeed.resultBankFee' },
  discount: { label: 'bankFeed.choiceDiscount', result: 'bankFeed.resultDiscount' },
  tip: { label: 'bankFeed.choiceTip', result: 'bankFeed.resultTip' },
};

/** The texts for `bank_fee` if the payment is short by more than a bank would charge. */
const PART = { label: 'bankFeed.choicePaidInFull', result: 'bankFeed.resultPaidInFull' } as const;

/**
 * The total is in the invoice's currency, the amount and the difference in that of the payment.
 */
const resultText = (result: TextKey, { amountMinor, currency }: FeedPayment, invoice: FeedInvoice): string =>
  t(result, {
    number: invoice.number ?? '—',
    total: feedMoney(invoice.faceMinor, invoice.currency),
    amount: feedMoney(amountMinor, currency),
    difference: feedMoney(Math.abs(gapOf(amountMinor, invoice)), currency),
  });

interface KindProps {
  label: string;
  /** What the button does, or why it is disabled. */
  hint: string;
  disabled: boolean;
  onPress: () => void;
}

function KindButton({ hint, ...props }: KindProps) {
  const texts = useTextStyles();
  return (
    <View style={rowStyles.kind}>
      <Button {...props} />
      <Text style={texts.hint}>{hint}</Text>
    </View>
  );
}

/**
 * Confirms all ticked invoices at once. Unlike `ConfirmOne` it has no payer override: a single
 * invoice that doesn't fit the payer disables the button.
 */
export function ConfirmSeveral({ answer, choices, isBusy, onConfirm }: PickerProps) {
  const ticked = tickedOf(answer, choices);
  // Undefined if nothing is ticked, hence the check on press. Its id is the main invoice of the
  // call and is also among `invoiceIds`.
  const [first] = ticked;
  const isOtherPayer = ticked.some((invoice) => !fitsPayer(choices, invoice));
  return (
    <>
      {isOtherPayer ? <Warning text={t('bankFeed.clientMismatch')} /> : null}
      <Button
        label={t('bankFeed.confirm')}
        disabled={isBusy || isOtherPayer || !splitOf(answer, choices).ready}
        onPress={() =>
          first &&
          onConfirm(first.id, choices.canRemember && answer.remembers, {
            invoiceIds: ticked.map(({ id }) => id),
          })
        }
      />
    </>
  );
}

function Warning({ text }: { text: string }) {
  const styles = useThemedStyles(makeStyles);
  return <Text style={styles.warning}>{text}</Text>;
}

const rowStyles = StyleSheet.create({ kind: { gap: Spacing.xs } });

/**
 * The tone is spread after the body style so that its colours win. iOS needs `overflow` to clip a
 * text's background to the rounded corners.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    warning: {
      ...textStyles(colors).body,
      ...toneColors(colors, 'warning'),
      padding: Spacing.sm + Spacing.xs,
      borderRadius: Radius.sm,
      overflow: 'hidden',
    },
  });
