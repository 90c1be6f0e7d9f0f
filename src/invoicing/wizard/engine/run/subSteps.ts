/*
 * Maps each delivery mode to the ordered sub-steps that a run shows, and builds new rows from that
 * list, each starting as 'pending'.
 */
import { t, type TextKey } from '@/i18n/messages';
import type { DeliveryMode } from '../../../types';
import type { SubStepKey, WizardSubStep } from '../types';

type Listed = [SubStepKey, TextKey];

const CREATE: Listed = ['upsert', 'invoiceWizard.stepCreating'];
const FINISH: Listed[] = [
  ['links', 'invoiceWizard.stepGeneratingPaymentLinks'],
  ['finalize', 'invoiceWizard.stepFinalizing'],
];
const EMAIL: Listed[] = [CREATE, ...FINISH, ['email', 'invoiceWizard.stepEmailing']];
const SAVE: Listed[] = [
  ['upsert', 'invoiceWizard.stepUpdating'],
  ['links', 'quickAdd.generatingLinks'],
  ['finalize', 'invoiceWizard.stepSaving'],
];

/**
 * The order in each list is the order of the rows on screen: `charge` puts its own step between
 * 'upsert' and 'links', so the document exists before money is taken.
 */
const SUB_STEPS: Record<DeliveryMode, Listed[]> = {
  charge: [CREATE, ['charge', 'invoiceWizard.stepCharging'], ...FINISH],
  update_only: SAVE,
  download_pdf: SAVE,
  sms: [CREATE, ...FINISH],
  share: [CREATE, ...FINISH],
  email: EMAIL,
  both: EMAIL,
};

export const nounOf = (isQuote: boolean): string => t(isQuote ? 'term.quote' : 'term.invoice');

/**
 * Compares the array itself, not its contents, so a mode counts as save-only just when its entry
 * is `SAVE`; an equal copy would give false.
 */
export const savesOnly = (delivery: DeliveryMode): boolean => SUB_STEPS[delivery] === SAVE;

export function subStepsFor(delivery: DeliveryMode, isQuote: boolean): WizardSubStep[] {
  const noun = nounOf(isQuote).toLowerCase();
  return SUB_STEPS[delivery].map(([key, label]) => ({ key, label: t(label, { noun }), status: 'pending' }));
}
