/*
 * Adapts the general delivery step to a new quote, deriving the available channels from the
 * client's contacts. An empty phone or e-mail counts as missing.
 */
import type { PhoneAndEmail, QuoteDeliveryMethod } from '@/invoicing/delivery/clientChannels';
import type { ValidityField } from '@/invoicing/delivery/QuoteValidityChips';
import { StepDelivery } from '@/invoicing/delivery/StepDelivery';

interface Props extends PhoneAndEmail {
  validity?: ValidityField | null;
  onSelect: (method: QuoteDeliveryMethod) => Promise<unknown>;
  onBack: () => void;
}

/** A new quote is sent or kept, never charged or shared. */
export const StepQuoteDelivery = ({ onSelect, ...props }: Props) => (
  <StepDelivery
    {...props}
    isQuote
    mode="send"
    hasEmail={!!props.clientEmail}
    hasPhone={!!props.clientPhone}
    hasNoContact={!props.clientEmail && !props.clientPhone}
    canCharge={false}
    onSelect={async (method) => {
      // `onSelect` takes quote methods only, so the other two end here. Its result isn't passed
      // back to `StepDelivery`.
      if (method !== 'charge' && method !== 'share') await onSelect(method);
    }}
  />
);
