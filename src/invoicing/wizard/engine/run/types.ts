import type {
  ChargeOutcome,
  DeliveryMode,
  InvoiceLinks,
  InvoiceSendRequest,
  SavedInvoice,
} from '../../../types';
import type { AppendTarget, RunResults, SubStepKey, WizardJob, WizardSubStep } from '../types';

/** The document as it was when the user chose how to deliver it. */
export interface RunInput {
  delivery: DeliveryMode;
  request: Omit<InvoiceSendRequest, 'userId'> & { job: WizardJob };
  canUseStripe: boolean;
  appendTarget: AppendTarget | null;
}

/** A run whose document has been saved. */
export interface SavedRun extends RunInput {
  request: InvoiceSendRequest & { job: WizardJob };
  saved: SavedInvoice;
  links: InvoiceLinks;
  charge?: ChargeOutcome;
}

/** How a run tells the screen what it is doing. */
export interface Reporter {
  show: (results: Partial<RunResults>) => void;
  mark: (key: SubStepKey, status: WizardSubStep['status'], error?: string) => void;
}

export interface Finished {
  kind: 'finished';
  message: string;
  /** For `onChargeSuccess`. */
  chargedJob?: WizardJob;
  /** For `onInvoiceDelivered`. */
  wasEmailed?: boolean;
  /** Calls `onInvoiceSent` at once, not only when the user leaves the wizard. */
  tellsSent?: boolean;
}

export type RunEnd =
  | Finished
  /** A sub-step is marked as failed. A retry or "Send Invoice Instead" can go on from there. */
  | { kind: 'stopped'; run: SavedRun }
  /** The user returns to the step they came from, and can try again. */
  | { kind: 'unsaved'; message: string }
  /** Somebody else has changed or sent the document. Without `keepsEdits`, the wizard loads it again. */
  | { kind: 'overtaken'; keepsEdits: boolean };
