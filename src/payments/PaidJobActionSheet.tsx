import { useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import { ActionSheet, type ActionSheetItem } from '@/app/ui/ActionSheet';

interface Props {
  visible: boolean;
  /** The card processor collected the money, so the job can't be marked unpaid. */
  stripePaid: boolean;
  viewUrl?: string | null;
  downloadUrl?: string | null;
  onClose: () => void;
  onView: () => void;
  onDownload: () => void;
  onMarkUnpaid: () => void;
  onExplainStripe: () => void;
}

export function PaidJobActionSheet(props: Props) {
  const { visible, stripePaid, viewUrl, downloadUrl, onClose } = props;
  useLanguage();
  const { stripe, danger } = useTheme();
  const items: ActionSheetItem[] = [];
  function add(key: TextKey, icon: ActionSheetItem['icon'], act: () => void, color?: string): void {
    const onPress = () => {
      onClose();
      act();
    };
    items.push({ label: t(key), icon, color, onPress });
  }

  if (viewUrl) add('invoices.sheet.viewInvoice', 'eye-outline', props.onView);
  if (downloadUrl) add('invoices.sheet.downloadPdf', 'download-outline', props.onDownload);
  if (stripePaid) add('invoices.paidViaStripeLabel', 'lock-closed-outline', props.onExplainStripe, stripe);
  else add('invoices.markUnpaid', 'arrow-undo-outline', props.onMarkUnpaid, danger);
  return <ActionSheet visible={visible} title={t('invoices.paidJobTitle')} items={items} onClose={onClose} />;
}
