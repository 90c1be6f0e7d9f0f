/*
 * Lets the owner choose one of a payment's suggested invoices and say whether to remember the
 * payer. SampleWhoPaid controls the sheet and mounts Choices only while there is a payment;
 * Choices holds the pick and the switch until the confirm button hands both to onConfirm. The
 * parent must clear payment in onClose, or the sheet stays open.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Sheet } from '@/app/ui/Sheet';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { InvoiceChoice } from '../../live/whoPaid/InvoiceChoice';
import type { FeedInvoice, FeedPayment } from '../../types';

interface Props {
  /** The sheet is open while this is set. */
  payment: FeedPayment | null;
  invoices: FeedInvoice[];
  money: (cents: number) => string;
  /** Says that the data is made up. */
  badge?: string;
  /** Which invoices are listed. */
  hint?: string;
  /** What remembering the payer does. */
  rememberHint?: string;
  /** The switch to remember the payer starts on. */
  remembers: boolean;
  confirmLabel: string;
  onConfirm: (payment: FeedPayment, invoiceId: string, remember: boolean) => void;
  onClose: () => void;
}

/** Asks which invoice a sample's payment paid. Only invoices of exactly its amount are offered. */
export const SampleWhoPaid = ({ payment, ...props }: Props) => (
  <Sheet ownCloseButton visible={payment !== null} title={t('bankFeed.whoPaid')} onClose={props.onClose}>
    {payment ? <Choices key={payment.id} payment={payment} {...props} /> : null}
  </Sheet>
);

function Choices({ payment, invoices, money, ...props }: Props & { payment: FeedPayment }) {
  const { badge, hint, rememberHint, confirmLabel, onConfirm, onClose } = props;
  const texts = useTextStyles();
  // The status check drops a suggestion that has been paid since. The list follows the order of
  // invoices, not that of invoiceIds.
  const offered = invoices.filter(({ id, status }) => status === 'sent' && payment.invoiceIds.includes(id));
  // A single suggestion starts out chosen; with two or more the owner has to pick. If the single
  // one is no longer open, offered is empty, this is undefined and the confirm button stays
  // disabled.
  const [pickedId, setPickedId] = useState(payment.invoiceIds.length === 1 ? offered[0]?.id : undefined);
  // The prop is read only on mounting. The key in SampleWhoPaid mounts Choices anew for another
  // payment, so neither the switch nor the pick carries over.
  const [remembers, setRemembers] = useState(props.remembers);
  return (
    <View style={styles.body}>
      {badge ? <Text style={texts.hint}>{badge}</Text> : null}
      <Text style={texts.body}>
        {payment.description} · {money(payment.amountMinor)}
      </Text>
      {hint ? <Text style={texts.hint}>{hint}</Text> : null}
      {offered.length ? null : <Text style={texts.quiet}>{t('bankFeed.noneFit')}</Text>}
      {offered.map((invoice) => (
        <InvoiceChoice
          key={invoice.id}
          invoice={invoice}
          details={[money(invoice.amountMinor)]}
          isChosen={invoice.id === pickedId}
          onPress={() => setPickedId(invoice.id)}
        />
      ))}
      <SwitchRow
        title={t('bankFeed.rememberPayer')}
        hint={rememberHint}
        value={remembers}
        onChange={setRemembers}
      />
      <Button
        label={confirmLabel}
        disabled={!pickedId}
        onPress={() => {
          if (pickedId) onConfirm(payment, pickedId, remembers);
          onClose();
        }}
      />
      <Button variant="quiet" label={t('common.cancel')} onPress={onClose} />
    </View>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.sm + Spacing.xs } });
