import { useThemedStyles } from '@/app/ui/theme';
import { EmailSenderRow } from '@/messaging/settings/EmailSenderRow';
import { rowStyles } from '../../ui/SettingRow';

/** How invoices and quotes go out, and how clients are reminded of them. */
export function InvoicingView() {
  const rows = useThemedStyles(rowStyles);
  return <EmailSenderRow rowStyle={[rows.row, rows.cardRow]} textStyle={rows.title} />;
}
