import type { PropertyBilling } from '@/clients/properties/propertyBilling';
import type { Row } from '@/core/database';
import type { JobRow } from '@/jobs/job';
import type { QuoteValidity } from '../../quotes/quoteValidity';
import type { ContractForPrice } from '../../../../supabase/functions/_shared/contracts/agreedPrice';
import type { FinancialsProfile, WizardFinancials } from '../../financials';
import type { InvoiceItem } from '../../lines/invoiceLines';
import type { LineItem } from '../../lines/lineItems';
import type { ServicePreset } from '../../lines/ServiceSelector';
import type { SendChannel } from '../../sendChannels';
import type {
  BilledClient,
  ChargeOutcome,
  DeliveryMode,
  Invoice,
  InvoiceLinks,
  InvoiceSendRequest,
} from '../../types';
import type { WizardMode } from '../entry';

/** The client's card or bank account for AutoPay. */
export type SavedPaymentMethod = Pick<Row<'payment_authorities'>, 'brand' | 'max_amount_cents'>;

/** "delivery" is reached only by a charge above the usual AutoPay limit. */
export type WizardStep = 'lineItems' | 'review' | 'delivery' | 'processing' | 'done';

export type WizardClient = BilledClient & Partial<Row<'clients'>> & { contracts?: ContractForPrice[] };

/** What is invoiced. If it has a row in `jobs`, `id` and `invoice_id` are enough: the wizard reads the row. */
export type WizardJob = Omit<JobRow, 'clients' | 'frequency' | 'created_at' | 'updated_at'> & {
  frequency?: string | null;
  updated_at?: string | null;
  clients?: WizardClient | null;
  /** Another name for `clients`. */
  client?: WizardClient | null;
  /** `client_id`, as the type `Job` names it. */
  clientId?: string | null;
  /** It has no row in `jobs`: a quote, or an invoice without a visit. */
  _isStandaloneInvoice?: boolean;
  /** The address of a quote's or a standalone invoice's work, if it isn't the client's own. */
  work_at?: string | null;
  /** The user chose this visit for a new invoice. The record must then include the client. */
  _visitMatchConfirmed?: boolean;
  /** The lines from before a visit was chosen, or unchosen again. */
  _preservedLines?: LineItem[];
};

export type WizardProfile = FinancialsProfile &
  InvoiceSendRequest['profile'] &
  Partial<Pick<Row<'profiles'>, 'default_autopay_limit' | 'default_pass_fees' | 'default_invoice_delivery'>>;

/** The invoice to which a follow-up visit is being added. */
export interface AppendTarget {
  invoiceId: string;
  invoiceNumber: number | null;
  followUp: Row<'jobs'>;
}

export type SubStepKey = 'upsert' | 'charge' | 'links' | 'finalize' | 'email';

/** One row of the processing step. */
export interface WizardSubStep {
  key: SubStepKey;
  label: string;
  status: 'pending' | 'active' | 'done' | 'failed';
  error?: string;
}

/** What the wizard reports to the screen that opened it. */
export interface WizardCallbacks {
  /** Gets the job with its new `payment_status`, or unchanged if another payment began at the same time. */
  onChargeSuccess?: (job: WizardJob) => void;
  /** The document was sent or saved, and the wizard has finished. */
  onInvoiceSent?: () => void;
  /** The e-mail was sent, or the server will send it later. */
  onInvoiceDelivered?: () => void;
  /**
   * A run has failed, or has met another phone's changes. The document may be saved or even charged, so the screen's
   * copy may be out of date.
   */
  onRunStopped?: () => void;
}

export interface InvoiceWizardInput extends WizardCallbacks {
  /** The wizard is shown, and its profile is loaded. */
  visible: boolean;
  /** May be a new object at each render: only its id, its `invoice_id` and `_visitMatchConfirmed` start a new load. */
  job: WizardJob | null;
  profile: WizardProfile | null;
  mode: WizardMode;
  isQuote?: boolean;
  startQuoteAtReview?: boolean;
  /** Whether other fields, such as bank details, have unsaved edits. */
  hasUnsavedExtras?: () => boolean;
  onClose: () => void;
  onNavigateToClient?: (clientId: string) => void;
}

export interface WizardData {
  loadingData: boolean;
  dataReady: boolean;
  loadError: boolean;
  retryLoad: () => void;
  /**
   * The job from the backend, or the given one until it is read. When a follow-up visit is added to an earlier invoice,
   * this is the job of that invoice.
   */
  activeJob: WizardJob | null;
  /** The document as it was loaded; null for a new one. */
  saved: Invoice | null;
  appendTarget: AppendTarget | null;
  /** In words for the user. */
  appendFallbackReason: string | null;
  appendAlreadyDone: { invoiceNumber: number | null } | null;

  lines: LineItem[];
  setLines: (lines: LineItem[]) => void;
  presets: ServicePreset[];
  canProceedFromLineItems: boolean;
  /** The items to save. */
  effectiveItems: InvoiceItem[];
  /** If this is 2 or more, a single item bills this many visits in advance. */
  prepaidVisits: number;
  setPrepaidVisits: (visits: number) => void;
  invoiceNote: string;
  /** The note before the user's edits. */
  storedNote: string;
  setInvoiceNote: (note: string) => void;

  financials: WizardFinancials;
  /** The same as `financials`. */
  chargeFinancials: WizardFinancials;
  gstFree: boolean;
  setGstFree: (gstFree: boolean) => void;
  isTaxInclusive: boolean;
  setIsTaxInclusive: (isInclusive: boolean) => void;
  passFeesOverride: boolean | null;
  setPassFeesOverride: (passFees: boolean | null) => void;
  effectivePassFees: boolean;
  /** The client has signed a price that includes all fees. */
  isPriceAgreed: boolean;

  canUseStripe: boolean;
  authority: SavedPaymentMethod | null;
  canCharge: boolean;
  hasEmail: boolean;
  emailUndelivered: boolean;
  hasPhone: boolean;
  hasNoContact: boolean;
  defaultChannel: SendChannel;
  propertyBilling: PropertyBilling | null;
}

/** What the last run has reported. A new run or load empties it. */
export interface RunResults {
  deliveryMethod: DeliveryMode | null;
  subSteps: WizardSubStep[];
  doneMessage: string;
  chargeResultState: ChargeOutcome | null;
  invoiceIdState: string | null;
  linksResultState: InvoiceLinks | null;
  pdfUrlState: string | null;
  isDraftResult: boolean;
}

export interface DeliveryOptions {
  quoteValidity?: QuoteValidity | null;
}

/** Why a charge didn't start. With `whaleCheck`, `total` is above the AutoPay `limit` and the user is to be asked. */
export interface ChargeHold {
  chargeCancelled?: true;
  biometricFailed?: true;
  whaleCheck?: true;
  limit?: number;
  total?: number;
}

export interface WizardProcessing extends RunResults {
  allSubStepsDone: boolean;
  hasFailedSubSteps: boolean;
  /** Starts a run without waiting for its end. Asks the user before a charge. Does nothing until the data are ready. */
  handleDeliverySelect: (delivery: DeliveryMode, options?: DeliveryOptions) => Promise<ChargeHold | null>;
  /** Starts a charge above the AutoPay limit if the user confirms it. Returns whether they did. */
  confirmWhaleCharge: () => Promise<boolean>;
  runProcessing: (delivery: DeliveryMode, options?: DeliveryOptions) => Promise<void>;
  /** Tries again to finalise a saved document. */
  retrySubStep: () => Promise<void>;
  sendInsteadAfterFailure: () => Promise<void>;
}

export interface WizardExit {
  /** Asks first when edits would be lost. Returns whether it closed. */
  handleClose: () => Promise<boolean>;
  closeForNavigation: (afterwards?: () => void) => Promise<boolean>;
  handleDone: () => void;
}

export interface InvoiceWizardState
  extends
    WizardData,
    WizardProcessing,
    WizardExit,
    Pick<InvoiceWizardInput, 'profile' | 'mode' | 'onNavigateToClient'> {
  step: WizardStep;
  setStep: (step: WizardStep) => void;
  /** From 0 to 1. */
  progress: number;
  goNext: () => void;
  goBack: () => void;
  switchToSend: () => void;
}
