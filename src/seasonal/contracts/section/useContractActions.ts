import { useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import type { SavedClient } from '@/clients/types';
import { chooseDialog, confirmDialog, toast, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { fetchBusiness } from '@/core/business';
import { availableChannels } from '@/invoicing/sendChannels';
import {
  contractClosedText,
  contractCopyText,
} from '../../../../supabase/functions/_shared/contracts/messages';
import { cancelContract, linkSeasonalPlan, sendContract } from '../contractActions';
import { buildContractViewUrl, type Contract } from '../contractRow';
import { isPriceOutdated } from '../editor/form';
import { CONTRACT_SEND_LABEL, contractFailureText } from '../labels';
import type { ContractErrorCode, ContractFailure } from '../result';
import { deleteDraft } from '../store';
import { handOff, finishSending, nameInSentence, recipientOf, languageAndNames } from './handOff';
import { actionsFor, CONTRACT_ACTIONS, type ContractAction, DESTRUCTIVE } from './menu';

interface Options {
  client: SavedClient;
  /** The client's seasonal plan, to which a contract can be linked. */
  planId: string | null;
  refresh: () => Promise<void>;
  onView: (contract: Contract) => void;
  onEdit: (draft: Contract) => void;
}

/** Returns false if the business's profile can't be read: then sending probably fails too, and tells the user why. */
const checkNeedsRevision = (draft: Contract, client: SavedClient) =>
  fetchBusiness(getCachedBusinessId() ?? '').then(
    (profile) => !profile.invoice_setup_complete || isPriceOutdated(draft, { profile, client }),
    () => false,
  );

/** Errors after which the list is outdated. */
const OUTDATED: ContractErrorCode[] = ['draft_changed', 'not_found', 'not_sendable'];

export function useContractActions({ client, planId, refresh, onView, onEdit }: Options) {
  const [busyId, setBusyId] = useState<string | null>(null);
  const recipient = recipientOf(client);
  const name = nameInSentence(recipient);

  const whileBusy = async (contract: Contract, task: () => Promise<unknown>): Promise<void> => {
    setBusyId(contract.id);
    await task().finally(() => setBusyId(null));
  };

  function tellFailure(failure: ContractFailure): void {
    toastError(contractFailureText(failure));
    if (OUTDATED.includes(failure.code)) void refresh();
  }

  const send = (contract: Contract) =>
    whileBusy(contract, async () => {
      // If tax settings are missing or have changed, the editor must calculate the price again. A PDF has its own
      // price.
      const hasOurText = contract.status === 'draft' && contract.source === 'template';
      if (hasOurText && (await checkNeedsRevision(contract, client))) return onEdit(contract);
      const channels = availableChannels({ hasPhone: !!recipient.phone, hasEmail: !!recipient.email });
      const chosen = await chooseDialog({
        title: t('contracts.sendBy'),
        items: channels.map((channel) => ({ label: t(CONTRACT_SEND_LABEL[channel]) })),
      });
      const channel = chosen === null ? null : channels[chosen];
      if (!channel) return;
      const version = contract.status === 'draft' ? contract.updated_at : null;
      const sent = await sendContract(contract.id, channel, version);
      if (!sent.ok) return tellFailure(sent);
      await finishSending(contract, recipient, channel, sent.value);
      void refresh();
    });

  async function textCopy(contract: Contract): Promise<void> {
    const url = buildContractViewUrl(contract.share_token);
    if (!url) return;
    const text = contractCopyText(
      ...languageAndNames(contract, recipient),
      url,
      contract.cooling_off_deadline,
    );
    await handOff(contract, recipient, 'copy', 'sms', text);
  }

  async function cancel(contract: Contract): Promise<void> {
    const isSigned = contract.status === 'signed';
    const isSure = await confirmDialog({
      title: t(isSigned ? 'contracts.endTitle' : 'contracts.withdrawTitle'),
      message: t(isSigned ? 'contracts.endBody' : 'contracts.withdrawBody'),
      confirmText: t(isSigned ? 'contracts.endConfirm' : 'contracts.withdrawConfirm'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!isSure) return;
    await whileBusy(contract, async () => {
      const cancelled = await cancelContract(contract.id, isSigned ? 'signed' : 'sent');
      if (!cancelled.ok && cancelled.code === 'not_sendable') {
        // The contract was signed or cancelled meanwhile.
        toastError(t('contracts.changedMeanwhile'));
        return refresh();
      }
      if (!cancelled.ok) return tellFailure(cancelled);
      await refresh();
      const { clientNotice, effectiveEndDate } = cancelled.value;
      if (clientNotice === 'sent') return toast(t('contracts.clientToldEmail', { name }));
      if (clientNotice === 'queued') return toast(t('contracts.emailQueued'));
      if (!recipient.phone) return;
      const wantsText = await confirmDialog({
        title: t('contracts.tellClientTitle', { name }),
        message: t('contracts.tellClientBody'),
        confirmText: t('contracts.sendSms'),
        cancelText: t('common.cancel'),
      });
      if (!wantsText) return;
      const text = contractClosedText(...languageAndNames(contract, recipient), isSigned, effectiveEndDate);
      await handOff(contract, recipient, 'closed', 'sms', text);
    });
  }

  async function remove(contract: Contract): Promise<void> {
    const isSure = await confirmDialog({
      title: t('contracts.deleteTitle'),
      message: t('contracts.deleteBody'),
      confirmText: t('common.delete'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    const businessId = getCachedBusinessId();
    if (!isSure || !businessId) return;
    await whileBusy(contract, async () => {
      const deleted = await deleteDraft(businessId, contract);
      await (deleted.ok ? refresh() : tellFailure(deleted));
    });
  }

  const link = (contract: Contract) =>
    whileBusy(contract, async () => {
      if (!planId) return;
      const linked = await linkSeasonalPlan(contract.id, planId);
      if (!linked.ok) return tellFailure(linked);
      toast(t('contracts.linked'));
      await refresh();
    });

  const run: Record<ContractAction, (contract: Contract) => Promise<void> | void> = {
    view: onView,
    send,
    edit: onEdit,
    resend: send,
    // Not awaited, so that the menu works again at once.
    copy: (contract) => void textCopy(contract),
    link,
    delete: remove,
    withdraw: cancel,
    end: cancel,
  };

  const showMenu = useOneAtATime(async (contract: Contract) => {
    const actions = actionsFor(contract, planId);
    const chosen = await chooseDialog({
      title: contract.title,
      items: actions.map((action) => ({
        label: t(CONTRACT_ACTIONS[action]),
        destructive: DESTRUCTIVE.includes(action),
      })),
    });
    const action = chosen === null ? undefined : actions[chosen];
    if (action) await run[action](contract);
  });

  return { busyId, showMenu };
}
