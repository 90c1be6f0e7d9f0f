import { t } from '@/i18n/messages';
import { planOrOfferSeed } from '../../../contractSeed';
import { ClientContractsSection } from '../../../contracts/section/ClientContractsSection';
import { useClientContracts } from '../../../contracts/useClientContracts';
import type { SheetProps } from '../SeasonalSheet';

export function Documents({ agreement, onPauseAutoPay }: SheetProps) {
  const { client, workAt, planId, quoteId, stage, autoPay } = agreement;
  const contracts = useClientContracts(agreement.clientId);
  if (!client || (stage === 'ended' && !contracts.contracts.length)) return null;
  return (
    <ClientContractsSection
      state={contracts}
      client={{ ...client, address_text: workAt || client.address_text }}
      plan={planOrOfferSeed(agreement)}
      scope={{ planId, quoteId }}
      seedIsQuote={!planId}
      title={t('seasonals.documentsTitle')}
      autoPayPaused={autoPay === 'paused'}
      hasAutoPayAuthority={!!autoPay && !!onPauseAutoPay}
      onPauseAutoPay={onPauseAutoPay}
    />
  );
}
