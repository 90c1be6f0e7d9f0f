import { StyleSheet, Text, View } from 'react-native';
import { ActionSheet } from '@/app/ui/ActionSheet';
import type { IconName } from '@/app/ui/Icon';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { quoteSendLabelKey } from '@/run/cards/workItem';
import { isQuoteExpired } from '@/invoicing/quotes/quoteValidity';
import { quoteAmountText, validityText } from '../list/quoteCard';
import { actionsFor, type QuoteAction, type QuoteList } from '../list/quoteList';
import type { ListedQuote } from '../list/quoteListData';
import type { QuoteActions } from '../list/useQuoteActions';

const entriesOf = ({ status }: ListedQuote): Record<QuoteAction, [TextKey, IconName]> => ({
  view: ['quotes.viewQuote', 'eye-outline'],
  schedule: ['quotes.scheduleWork', 'calendar-outline'],
  edit: ['quotes.editQuote', 'create-outline'],
  resendNewDate: ['quoteExpiry.resendNewDate', 'paper-plane-outline'],
  send: [quoteSendLabelKey(status), 'paper-plane-outline'],
  viewClient: ['quotes.viewClient', 'person-outline'],
  revert: ['quotes.revertPending', 'arrow-undo-outline'],
  void: ['quotes.voidQuote', 'close-circle-outline'],
});

interface Props {
  visible: boolean;
  quote: ListedQuote;
  list: QuoteList;
  today: string;
  actions: QuoteActions;
  onClose: () => void;
}

export function QuoteSheet({ visible, quote, list, today, actions, onClose }: Props) {
  const { danger, dangerText } = useTheme();
  const texts = useTextStyles();
  const name = quote.clients?.name || t('quotes.unknownClient');
  const validity = validityText(quote, today);
  const entries = entriesOf(quote);

  const items = actionsFor(quote, list, today).map((action) => {
    const [labelKey, icon] = entries[action];
    return {
      label: t(labelKey),
      icon,
      color: action === 'void' ? dangerText : undefined,
      busy: actions.runningOn[action] === quote.id,
      onPress() {
        onClose();
        void actions.run[action](quote);
      },
    };
  });

  return (
    <ActionSheet
      visible={visible}
      title={`${name}  •  ${t('term.quote')} #${quote.invoice_number ?? ''}`}
      items={items}
      onClose={onClose}
    >
      <View style={styles.facts}>
        <Text style={texts.heading}>{quoteAmountText(quote)}</Text>
        {validity ? (
          <Text style={[texts.hint, isQuoteExpired(quote, today) && { color: danger }]}>{validity}</Text>
        ) : null}
      </View>
    </ActionSheet>
  );
}

const styles = StyleSheet.create({ facts: { gap: Spacing.xs, marginBottom: Spacing.md } });
