import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { feedMoney } from '../feedTexts';
import { type Answer, canSplit, type Choices, isOtherPayers, pickedOf } from './choices';
import { ConfirmOne, ConfirmSeveral } from './Confirm';
import { OneInvoice, SeveralInvoices } from './InvoicesToPick';
import { payersText } from './payersText';
import type { WhoPaidExtra } from './useWhoPaid';

export interface PickerProps {
  answer: Answer;
  choices: Choices;
  /** Nothing can be confirmed now. */
  isBusy: boolean;
  onChange: (change: Partial<Answer>) => void;
  onConfirm: (invoiceId: string, remember: boolean, extra?: WhoPaidExtra) => void;
}

/** One invoice that the payment paid, with a name for the difference, or several of one client. */
export function WhoPaidPicker({ onClose, ...props }: PickerProps & { onClose: () => void }) {
  const { answer, choices, onChange } = props;
  const { payment, isSplit, remembers } = answer;
  const texts = useTextStyles();
  const picked = isSplit ? undefined : pickedOf(answer, choices);
  const canRemember = choices.canRemember && !(picked && isOtherPayers(payment.amountMinor, picked, choices));
  return (
    <View style={styles.body}>
      <Text style={texts.body}>
        {payment.description} · {feedMoney(payment.amountMinor, payment.currency)}
      </Text>
      {choices.payerClients.length ? (
        <Text style={texts.hint}>{t('bankFeed.usuallyPaysFor', { client: payersText(choices) })}</Text>
      ) : null}
      {isSplit ? <SeveralInvoices {...props} /> : <OneInvoice {...props} />}
      {canSplit(choices.splittable) ? (
        <SwitchRow
          title={t('bankFeed.splitToggle')}
          value={isSplit}
          onChange={(next) => onChange({ isSplit: next, tickedIds: [] })}
        />
      ) : null}
      {canRemember ? (
        <SwitchRow
          title={t('bankFeed.rememberPayer')}
          value={remembers}
          onChange={(next) => onChange({ remembers: next })}
        />
      ) : null}
      {isSplit ? <ConfirmSeveral {...props} /> : <ConfirmOne {...props} />}
      <Button variant="quiet" label={t('common.cancel')} onPress={onClose} />
    </View>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.sm + Spacing.xs } });
