import { useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import type { SavedClient } from '@/clients/types';
import { toast } from '@/core/dialogs';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { ContractPlanSeed } from '../../types';
import { type Contract, contractForPlan } from '../contractRow';
import { ContractComposerModal } from '../editor/ContractComposerModal';
import { ContractViewerModal } from '../ui/ContractViewerModal';
import type { ClientContracts } from '../useClientContracts';
import { BillingWarning } from './BillingWarning';
import { ContractCard } from './ContractCard';
import { finishSending, recipientOf } from './handOff';
import { contractInScope, type ContractScope } from './scope';
import { useContractActions } from './useContractActions';

interface Props {
  state: ClientContracts;
  client: SavedClient;
  plan: ContractPlanSeed | null;
  /** Whether `plan` describes an offer, not a season. Its id is then the quote's. */
  seedIsQuote?: boolean;
  /** Only the contracts of this agreement. */
  scope?: ContractScope;
  title?: string;
  autoPayPaused: boolean;
  hasAutoPayAuthority: boolean;
  onPauseAutoPay?: () => Promise<void>;
  hideWhenEmpty?: boolean;
}

/** The system's share sheet can't open until the editor has slid out. */
const EDITOR_CLOSING_MS = 450;

export function ClientContractsSection(props: Props) {
  const { state, client, plan, seedIsQuote = false, scope } = props;
  const { refresh } = state;
  useLanguage();
  const [editor, setEditor] = useState<{ draft: Contract | null } | null>(null);
  const [viewed, setViewed] = useState<Contract | null>(null);
  const invitation = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(invitation.current), []);

  const { busyId, showMenu } = useContractActions({
    client,
    planId: (!seedIsQuote && plan?.id) || null,
    refresh,
    onView: setViewed,
    onEdit: (draft) => setEditor({ draft }),
  });

  function closeEditor(): void {
    setEditor(null);
    void refresh();
  }

  return (
    <>
      <ContractList
        {...props}
        busyId={busyId}
        onPress={(contract) => void showMenu(contract)}
        onAdd={() => setEditor({ draft: null })}
      />
      <ContractComposerModal
        visible={editor !== null}
        client={client}
        plan={plan}
        existing={editor?.draft ?? null}
        seasonId={scope?.planId ?? null}
        originQuoteId={scope?.quoteId ?? null}
        seedIsQuote={seedIsQuote}
        onClose={closeEditor}
        onSaved={() => {
          closeEditor();
          toast(t('contracts.draftSaved'));
        }}
        onSent={(contract, channel, sent) => {
          closeEditor();
          clearTimeout(invitation.current);
          invitation.current = setTimeout(
            () => void finishSending(contract, recipientOf(client), channel, sent).then(refresh),
            EDITOR_CLOSING_MS,
          );
        }}
      />
      <ContractViewerModal visible={viewed !== null} contract={viewed} onClose={() => setViewed(null)} />
    </>
  );
}

interface ListProps extends Props {
  busyId: string | null;
  onPress: (contract: Contract) => void;
  onAdd: () => void;
}

function ContractList(props: ListProps) {
  const { state, client, plan, scope, title = t('contracts.sectionTitle') } = props;
  const { available, contracts, loading, loadFailed, hasBusinessContracts } = state;
  const texts = useTextStyles();
  const shown = scope ? contracts.filter((contract) => contractInScope(contract, scope)) : contracts;
  const isUnread = !shown.length && (loading || loadFailed);
  const isEmpty = !shown.length && !isUnread;
  if (!available || (props.hideWhenEmpty && isEmpty)) return null;

  const add = (
    <LinkButton
      icon="add"
      label={t(scope ? 'seasonals.addContract' : 'contracts.newContract')}
      onPress={props.onAdd}
    />
  );
  // A business that doesn't use contracts sees only the button.
  if (isEmpty && !scope && hasBusinessContracts === false) return add;

  const canPause = props.hasAutoPayAuthority && !props.autoPayPaused;
  const service = plan?.service_type || t('client.seasonalPlan');
  return (
    <View style={styles.section}>
      <Text role="heading" style={texts.label}>
        {title}
      </Text>
      <BillingWarning
        contracts={shown}
        plan={plan}
        clientState={client.state}
        onPauseAutoPay={canPause ? props.onPauseAutoPay : undefined}
      />
      {shown.map((contract) => (
        <ContractCard
          key={contract.id}
          contract={contract}
          isBusy={contract.id === props.busyId}
          onPress={() => props.onPress(contract)}
        />
      ))}
      {isEmpty ? (
        <Text style={texts.hint}>{t(scope ? 'seasonals.documentsEmpty' : 'contracts.empty')}</Text>
      ) : null}
      {loadFailed && (shown.length || !loading) ? (
        <RetryRow message={t('contracts.loadFailed')} onRetry={() => void state.refresh()} />
      ) : null}
      {plan && !scope && !isUnread && !contractForPlan(contracts, plan) ? (
        <Text style={texts.hint}>{t('contracts.planHint', { service })}</Text>
      ) : null}
      {add}
    </View>
  );
}

const styles = StyleSheet.create({ section: { gap: Spacing.sm } });
