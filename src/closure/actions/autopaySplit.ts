import { propertyAllowsAutopay } from '@/clients/properties/addressee';
import { loadPropertyBillings } from '@/clients/properties/propertyBilling';
import { embeddedRow } from '@/core/embedded';
import { getCachedBusinessId } from '@/core/identity';
import { fetchAutopayClientIds } from '@/payments/authorities';
import type { ClosureJob } from './types';

const clientIdOf = (job: ClosureJob): string => embeddedRow(job.clients)?.id ?? '';

/** Who and what can be charged to a saved card. */
export interface Chargeable {
  clientIds: ReadonlySet<string>;
  /** Properties that are billed without AutoPay */
  barredPropertyIds: ReadonlySet<string>;
}

const isChargeable = (job: ClosureJob, { clientIds, barredPropertyIds }: Chargeable): boolean =>
  clientIds.has(clientIdOf(job)) && !barredPropertyIds.has(job.property_id ?? '');

export const splitForAutopay = <Job extends ClosureJob>(jobs: Job[], chargeable: Chargeable) => ({
  autopayJobs: jobs.filter((job) => isChargeable(job, chargeable)),
  invoiceJobs: jobs.filter((job) => !isChargeable(job, chargeable)),
});

/** Never fails: what can't be read isn't charged. */
export async function loadChargeable(jobs: ClosureJob[], canTakeCards: boolean): Promise<Chargeable> {
  const businessId = getCachedBusinessId();
  const mayCharge = canTakeCards && jobs.some(clientIdOf);
  const [clientIds, barredPropertyIds] = await Promise.all([
    mayCharge && businessId
      ? fetchAutopayClientIds(businessId).catch(() => new Set<string>())
      : new Set<string>(),
    loadBarredProperties([...new Set(jobs.flatMap(({ property_id }) => property_id ?? []))]),
  ]);
  return { clientIds, barredPropertyIds };
}

async function loadBarredProperties(ids: string[]): Promise<Set<string>> {
  try {
    const billings = await loadPropertyBillings(ids);
    return new Set(ids.filter((id) => !propertyAllowsAutopay(billings.get(id))));
  } catch {
    return new Set(ids);
  }
}
