import type { RebookRequest } from '@/payments/rebook';
import type { LineItem } from '../../lines/lineItems';
import type { WizardCallbacks, WizardJob } from '../engine/types';
import type { WizardMode } from '../entry';
import type { VisitOffer } from '../steps/StepLineItems';

/** A visit that a new invoice may be for. Both actions get the lines as they stand in the wizard. */
export interface VisitMatch {
  visit: VisitOffer['visit'];
  selected: boolean;
  leavesVisits: boolean;
  onUse: (lines: LineItem[]) => void;
  onDismiss: (lines: LineItem[]) => void;
}

export interface InvoiceWizardProps extends WizardCallbacks {
  visible: boolean;
  job: WizardJob | null;
  /** "send" if absent. */
  mode?: WizardMode;
  isQuote?: boolean;
  startQuoteAtReview?: boolean;
  visitMatch?: VisitMatch | null;
  onClose: () => void;
  /** Runs after the wizard has closed. */
  onNavigateToClient?: (clientId: string) => void;
  /** Books the invoiced work once more. Runs after the wizard has closed. */
  onRebook?: (request: RebookRequest) => void;
}
