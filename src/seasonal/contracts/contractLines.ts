import { t } from '@/i18n/messages';
import type { ContractPlanSeed } from '../types';
import { type Contract, contractForPlan, contractPlanMismatches } from './contractRow';
import { contractDate, PLAN_MISMATCH_LABEL } from './labels';

// A contract's state in one line.

/** For a season's card. Empty without a plan. */
export function planContractLine(contracts: readonly Contract[], plan: ContractPlanSeed | null): string {
  if (!plan) return '';
  const contract = contractForPlan(contracts, plan);
  if (!contract) return t('contracts.planNoContract');
  const { status, signed_at, cancelled_at, cancelled_by } = contract;
  if (status === 'cancelled') {
    if (cancelled_by === 'client') {
      return t('contracts.planClientCancelled', { date: contractDate(cancelled_at) });
    }
    return signed_at
      ? t('contracts.planEnded', { date: contractDate(contract.effective_end_date || cancelled_at) })
      : t('contracts.planWithdrawn', { date: contractDate(cancelled_at) });
  }
  const [mismatch] = contractPlanMismatches(contract, plan);
  if (mismatch) return t('contracts.planMismatchLine', { reason: t(PLAN_MISMATCH_LABEL[mismatch]) });
  if (status === 'signed') return t('contracts.planSigned', { date: contractDate(signed_at) });
  return t(status === 'sent' ? 'contracts.planSent' : 'contracts.planDraft');
}

/** For a contract's card. */
export function contractDateLine(contract: Contract): string {
  const { status, viewed_at, sent_at, cancelled_at } = contract;
  if (status === 'signed') {
    const name = contract.signed_name ?? '';
    return t('contracts.signedLine', { date: contractDate(contract.signed_at), name });
  }
  if (status === 'sent') {
    if (viewed_at) return t('contracts.viewedLine', { date: contractDate(viewed_at) });
    return sent_at ? t('contracts.sentLine', { date: contractDate(sent_at) }) : t('contracts.readyLine');
  }
  if (status === 'draft') return t('contracts.createdLine', { date: contractDate(contract.created_at) });
  return contract.cancelled_by === 'client'
    ? t('contracts.clientCancelledLine', { date: contractDate(cancelled_at) })
    : t('contracts.cancelledLine', { date: contractDate(contract.effective_end_date || cancelled_at) });
}
