import { t, type TextKey } from '@/i18n/messages';
import {
  planMismatches,
  type TemplateTerms,
  type TermsProblem,
  type UploadTerms,
  validateContractTerms,
  validateUploadTerms,
} from '../../../../supabase/functions/_shared/contracts/terms';
import type { ContractPlanSeed } from '../../types';
import { contractFailureText } from '../labels';

// Why a contract can't be reviewed yet, in words; empty when it can.

const PROBLEM_KEYS: Record<TermsProblem, TextKey> = {
  business_name: 'contracts.errBusinessName',
  business_address: 'contracts.errBusinessAddress',
  business_contact: 'contracts.errBusinessContact',
  client_name: 'contracts.errClientName',
  service_address: 'contracts.errAddress',
  service_state: 'contracts.errServiceState',
  seller_signature: 'contracts.errSellerSignature',
  service_description: 'contracts.errService',
  frequency: 'contracts.errFrequency',
  start_date: 'contracts.errStart',
  end_date: 'contracts.errEnd',
  price: 'contracts.errPrice',
  payments: 'contracts.errEnd',
  notice_days: 'contracts.errNotice',
};

/** `plan` is the linked season or offer, if any. */
export function templateProblem(terms: TemplateTerms, plan: ContractPlanSeed | null): string {
  const [problem] = validateContractTerms(terms);
  if (problem) return t(PROBLEM_KEYS[problem]);
  const mismatches = plan ? planMismatches(terms, plan) : [];
  return mismatches.length ? contractFailureText({ ok: false, code: 'plan_mismatch', mismatches }) : '';
}

/** What the business must first add in its settings. Show this early, as leaving the editor loses what was typed. */
export function businessProblem(terms: UploadTerms): string {
  const problem = validateUploadTerms(terms).find((code) => code.startsWith('business_'));
  return problem ? t(PROBLEM_KEYS[problem]) : '';
}

export function uploadProblem(terms: UploadTerms, hasPdf: boolean, hasTitle: boolean): string {
  if (!hasPdf) return t('contracts.errNoPdf');
  if (!hasTitle) return t('contracts.errTitle');
  const [problem] = validateUploadTerms(terms);
  return problem ? t(PROBLEM_KEYS[problem]) : '';
}
