import type { ClientChannel } from '../../../delivery/clientChannels';
import type { PhotoTarget } from '@/jobs/photos/types';
import type { BankDetails, PaymentRail } from '../../../howToPay/rail';
import type { PaymentInstructions } from '../../../howToPay/instructions';
import type { SendChannel } from '../../../sendChannels';
import type { DeliveryMode } from '../../../types';
import type { InvoiceFigures } from '../pricing';

// The parts of the wizard's state that the review gets.

export interface ReviewMoney extends InvoiceFigures {
  setIsTaxInclusive: (isInclusive: boolean) => void;
  onToggleGstFree: () => void;
  onTogglePassFees: () => void;
}

export interface ReviewNote {
  text: string;
  onChange: (text: string) => void;
}

export interface ReviewPhotos {
  target: PhotoTarget;
  /** The invoice whose shared photos are counted, as an invoice can only show a limited number of photos. */
  capInvoiceId?: string | null;
}

/** How the invoice tells the client to pay. The wizard saves the edits in the business's settings. */
export interface ReviewPayment {
  rail: PaymentRail;
  onChangeBank: (bank: BankDetails) => void;
  onChangeHowToPay: (instructions: PaymentInstructions) => void;
  onAddCardPayments: () => void;
}

export interface ReviewRecipient {
  clientId?: string | null;
  clientName?: string | null;
  clientPhone?: string | null;
  /** Where the client's invoices go. */
  clientEmail?: string | null;
  hasPhone: boolean;
  hasEmail: boolean;
  /** No phone, no e-mail address and nothing to charge. */
  hasNoContact: boolean;
  emailUndelivered: boolean;
  canCharge: boolean;
  onNavigateToClient?: (clientId: string) => Promise<void>;
}

/** How to send the document. The wizard keeps this state while another step is shown. */
export interface ReviewDelivery {
  defaultChannel: SendChannel;
  choice: ClientChannel;
  onChangeChoice: (choice: ClientChannel) => void;
  /** Keep the channel for this client's next documents. */
  remember: boolean;
  onChangeRemember: (remember: boolean) => void;
  sheetOpen: boolean;
  onSheetOpenChange: (isOpen: boolean) => void;
  /** Must tell the user about its own failures. */
  onSend: (method: DeliveryMode, options: { remember: boolean }) => Promise<unknown>;
}
