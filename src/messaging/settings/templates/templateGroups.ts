import type { TextKey } from '@/i18n/messages';
import type { MessageTemplateType } from '../../../../supabase/functions/_shared/templates/templateTypes';

/** The texts that the owner can reword, as `MessageTemplatesSection` lists them. */
export const TEMPLATE_GROUPS: { titleKey: TextKey; types: MessageTemplateType[] }[] = [
  {
    titleKey: 'messageTemplates.groupVisits',
    types: [
      'eta_now',
      'eta_later_today',
      'booking_reminder',
      'day_before',
      'booking_confirmation',
      'booking_reschedule',
    ],
  },
  {
    titleKey: 'messageTemplates.groupInvoices',
    types: [
      'invoice_send',
      'invoice_email_also',
      'quote_send',
      'quote_email_also',
      'invoice_reminder',
      'invoice_follow_up',
    ],
  },
  { titleKey: 'messageTemplates.groupAutopay', types: ['autopay_setup'] },
];
