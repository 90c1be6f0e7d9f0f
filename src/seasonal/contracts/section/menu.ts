import type { TextKey } from '@/i18n/messages';
import { CONTRACT_TEMPLATE_ID } from '../../../../supabase/functions/_shared/contracts/terms';
import type { Contract } from '../contractRow';

/** What can be done with a contract, in the order in which it is offered. */
export const CONTRACT_ACTIONS = {
  view: 'contracts.actionView',
  send: 'contracts.actionSend',
  edit: 'contracts.actionEdit',
  resend: 'contracts.actionResend',
  copy: 'contracts.actionTextCopy',
  link: 'contracts.actionLink',
  delete: 'contracts.actionDelete',
  withdraw: 'contracts.actionWithdraw',
  end: 'contracts.actionEnd',
} as const satisfies Record<string, TextKey>;

export type ContractAction = keyof typeof CONTRACT_ACTIONS;

export const DESTRUCTIVE: ContractAction[] = ['delete', 'withdraw', 'end'];

/** `planId` is that of the client's seasonal plan. */
export function actionsFor(contract: Contract, planId: string | null): ContractAction[] {
  const { status, source, terms, seasonal_plan_id } = contract;
  const isDraft = status === 'draft';
  const isTemplate = source === 'template';
  const isOffered: Record<ContractAction, boolean> = {
    view: !isDraft,
    send: isDraft,
    edit: isDraft && isTemplate && terms?.template === CONTRACT_TEMPLATE_ID,
    resend: status === 'sent',
    copy: status === 'signed',
    link:
      planId !== null &&
      isTemplate &&
      seasonal_plan_id !== planId &&
      (status === 'sent' || status === 'signed'),
    delete: isDraft,
    withdraw: status === 'sent',
    end: status === 'signed',
  };
  return (Object.keys(CONTRACT_ACTIONS) as ContractAction[]).filter((action) => isOffered[action]);
}
