import { useEffect, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { setLookupLanguage, t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { setSpokenLanguage } from '@/platform/spokenLanguage';
import type { ContractPageAnswer } from '../../../../supabase/functions/_shared/contracts/pageWire';
import { acceptContract, cancelContract, findContract, type FoundContract } from './contractPageData';

/** `page` is undefined until it has loaded, and null for a link that leads nowhere. */
export function useContractPage(token: string) {
  const { data: page, failure, reload } = useLoad(() => openContract(token), [token]);
  const [triedAt, setTriedAt] = useState<FoundContract['standing']>();
  const [isBusy, whileBusy] = useBusy();

  useEffect(() => sitePage.onReturn(() => void reload()), [reload]);
  useEffect(() => {
    if (page) sitePage.setTitle(`${page.document.title} · ${page.seller}`);
  }, [page]);

  const act = (call: (contract: FoundContract) => Promise<ContractPageAnswer>) =>
    whileBusy(async () => {
      if (!page) return;
      setTriedAt(undefined);
      await call(page).catch(() => {});
      // If the answer was lost, only the contract itself tells whether the call worked.
      await reload();
      setTriedAt(page.standing);
    });

  return {
    page,
    hasFailed: !!failure,
    // Only set if the contract looks unchanged after the client's tap.
    problem: page && triedAt === page.standing ? problemOf(page) : undefined,
    isBusy,
    accept: (name: string) => act((contract) => acceptContract(contract, name)),
    cancel: () => act(cancelContract),
    reload,
  };
}

const problemOf = ({ standing, canCancelUntil, seller }: FoundContract): string =>
  standing !== 'open' && !canCancelUntil
    ? t('contractPage.tooLate', { seller })
    : t('contractPage.unconfirmed');

/** Shows the page in the contract's language. The app's own setting in this browser stays. */
async function openContract(token: string): Promise<FoundContract | null> {
  const contract = await findContract(token);
  if (contract) {
    setLookupLanguage(contract.language);
    setSpokenLanguage(contract.language);
  }
  return contract;
}
