import type { Row } from '@/core/database';
import { isOneOf, type PaymentStatus } from '@/core/states';

/** "send" and "charge" are the invoice wizard's modes. */
export type StatusPressStep =
  | 'paid_sheet'
  | 'action_sheet'
  | 'view_invoice'
  | 'send'
  | 'charge'
  | 'needs_onboarding';

/** Where a tap on a finished job leads. `isChargeable`: AutoPay is on, and the member may charge it. */
export function statusPressStep(
  status: PaymentStatus,
  isChargeable: boolean,
  business: Pick<Row<'profiles'>, 'stripe_onboarded'>,
): StatusPressStep {
  if (status === 'paid') return 'paid_sheet';
  if (isOneOf(['processing', 'invoiced', 'failed'], status)) return 'action_sheet';
  if (status !== 'unpaid') return 'view_invoice';
  if (!isChargeable) return 'send';
  return business.stripe_onboarded ? 'charge' : 'needs_onboarding';
}
