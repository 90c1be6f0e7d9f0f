import {
  ownDeliveryOf,
  propertyAllowsAutopay,
  propertyInvoiceEmailForApp,
  propertyPhoneForApp,
} from '@/clients/properties/addressee';
import { isEmailUndeliverable } from '@/clients/emailStatus';
import { takesOnlinePayments } from '../../../../supabase/functions/_shared/invoices/capability';
import { isUsablePhone, resolveDefaultChannel } from '../../sendChannels';
import type { WizardRows } from './loadWizard';
import type { WizardProfile } from './types';

/** How this document can reach the client. `mayCharge`: it is an invoice, and the member may charge cards. */
export function reachOf(rows: WizardRows | null, profile: WizardProfile | null, mayCharge: boolean) {
  const { job, hints, authority, propertyBilling } = rows ?? {};
  const client = job?.clients;
  const canUseStripe = takesOnlinePayments(profile);
  const isOwed = job?.payment_status !== 'paid' && job?.payment_status !== 'processing';
  const canCharge =
    mayCharge && !!authority && canUseStripe && isOwed && propertyAllowsAutopay(propertyBilling);

  const hasPhone = isUsablePhone(propertyPhoneForApp(client, propertyBilling));
  const currentEmail = propertyInvoiceEmailForApp(client, propertyBilling);
  const hasEmail = !!currentEmail;
  const emailUndelivered = isEmailUndeliverable({
    currentEmail,
    last: hints?.lastInvoiceEmail,
    change: hints?.emailChange,
    sendsViaOwnerMailbox: hints?.sendsViaOwnerMailbox,
  });
  const defaultChannel = resolveDefaultChannel({
    saved: ownDeliveryOf(propertyBilling) ?? hints?.saved,
    accountDefault: profile?.default_invoice_delivery,
    lastSentVia: hints?.lastSentVia,
    hasPhone,
    hasEmail: hasEmail && !emailUndelivered,
  });
  const hasNoContact = !hasEmail && !hasPhone && !canCharge;
  return {
    canUseStripe,
    authority: authority ?? null,
    canCharge,
    hasPhone,
    hasEmail,
    emailUndelivered,
    hasNoContact,
    defaultChannel,
  };
}
