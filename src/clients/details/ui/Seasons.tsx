import { LinkButton } from '@/app/ui/LinkButton';
import { RetryRow } from '@/app/ui/RetryRow';
import { Section } from '@/app/ui/Section';
import { t } from '@/i18n/messages';
import { agreementContractSeed } from '@/seasonal/contractSeed';
import { planContractLine } from '@/seasonal/contracts/contractLines';
import { SeasonalCard } from '@/seasonal/screen/ui/SeasonalCard';
import { clientBookingAllowed } from '../data/clientJobs';
import type { PageProps } from '../useClientPage';

/** The client's seasonal agreements that haven't ended. */
export function Seasons({ page, client }: PageProps) {
  const { agreements, loadFailed, loadedOnce, refresh } = page.seasonals;
  const { available, contracts } = page.contracts;
  return (
    <Section title={t('seasonals.clientSectionTitle')}>
      {loadFailed && !loadedOnce ? (
        <RetryRow message={t('seasonals.firstLoadFailedTitle')} onRetry={refresh} />
      ) : null}
      {agreements
        .filter(({ stage }) => stage !== 'ended')
        .map((agreement) => (
          <SeasonalCard
            key={agreement.key}
            hideClient
            agreement={agreement}
            contractLine={
              available ? planContractLine(contracts, agreementContractSeed(agreement)) : undefined
            }
            onPress={() => page.open({ name: 'agreement', key: agreement.key })}
            onBookFirstVisit={() => page.bookFirstVisit(agreement)}
          />
        ))}
      {clientBookingAllowed(client) ? (
        <LinkButton
          icon="add"
          label={t('seasonals.newForClient')}
          onPress={() => page.open({ name: 'newSeason' })}
        />
      ) : null}
    </Section>
  );
}
