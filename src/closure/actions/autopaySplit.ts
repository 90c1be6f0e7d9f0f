import { propertyAllowsAutopay } from '@/clients/properties/addressee';
import { loadPropertyBillingsStrict } from '@/clients/properties/propertyBilling';
import type { Row } from '@/core/database';
import { embeddedRow } from '@/core/embedded';
import { getCachedBusinessId } from '@/core/identity';
import { readStoredAmount, toCents } from '@/core/money';
import { computeWizardFinancials } from '@/invoicing/financials';
import { fetchBusiness } from '@/core/business';
import { fetchAuthoritiesWithClients } from '@/invoicing/charging/authorities';
import { coversCharge } from '../../../supabase/functions/_shared/billing/autopayLimit';
import { visitTerms } from '../../../supabase/functions/_shared/invoices/choices';
import type { ClosureJob } from './types';

const clientIdOf = (job: ClosureJob): string => embeddedRow(job.clients)?.id ?? '';

type AutopayTerms = Awaited<ReturnType<typeof fetchAuthoritiesWithClients>>[number];

/** Who and what AutoPay can charge. */
export interface Chargeable {
  clientIds: ReadonlySet<string>;
  /** Properties that are billed without AutoPay */
  barredPropertyIds: ReadonlySet<string>;
  /** Whether AutoPay's limit for the client covers the job */
  isWithinLimit: (job: ClosureJob) => boolean;
}

export const NOTHING_CHARGEABLE: Chargeable = {
  clientIds: new Set(),
  barredPropertyIds: new Set(),
  isWithinLimit: () => false,
};

export function splitForAutopay<Job extends ClosureJob>(jobs: Job[], chargeable: Chargeable) {
  const { clientIds, barredPropertyIds, isWithinLimit } = chargeable;
  const charged = new Set(
    jobs.filter(
      (job) =>
        clientIds.has(clientIdOf(job)) && !barredPropertyIds.has(job.property_id ?? '') && isWithinLimit(job),
    ),
  );
  return {
    autopayJobs: jobs.filter((job) => charged.has(job)),
    invoiceJobs: jobs.filter((job) => !charged.has(job)),
  };
}

/** Never fails: what can't be read isn't charged. */
export async function fetchChargeable(jobs: ClosureJob[], canTakeCards: boolean): Promise<Chargeable> {
  const businessId = getCachedBusinessId();
  const mayCharge = canTakeCards && jobs.some(clientIdOf);
  const [saved, barredPropertyIds] = await Promise.all([
    mayCharge && businessId ? fetchSavedPayments(businessId).catch(() => null) : null,
    fetchBarredProperties([...new Set(jobs.flatMap(({ property_id }) => property_id ?? []))]),
  ]);
  return { ...NOTHING_CHARGEABLE, ...saved, barredPropertyIds };
}

async function fetchSavedPayments(businessId: string) {
  const [terms, business] = await Promise.all([
    fetchAuthoritiesWithClients(businessId),
    fetchBusiness(businessId),
  ]);
  const byClient = new Map(terms.map((each) => [each.client_id, each]));
  return {
    clientIds: new Set(byClient.keys()),
    isWithinLimit(job: ClosureJob): boolean {
      const own = byClient.get(clientIdOf(job));
      return !!own && coversCharge(own, chargeCents(job, own, business));
    },
  };
}

/** What the job's invoice will ask for, with tax and payment fee. */
function chargeCents(job: ClosureJob, { client, brand }: AutopayTerms, business: Row<'profiles'>): number {
  const { clientPays } = computeWizardFinancials({
    items: [{ price: readStoredAmount(job.price) }],
    profile: business,
    clientTaxRate: client?.custom_tax_rate,
    ...visitTerms(job, job.draft, client, business),
    authorityBrand: brand,
    isQuote: false,
  });
  return toCents(clientPays);
}

async function fetchBarredProperties(ids: string[]): Promise<Set<string>> {
  try {
    const billings = await loadPropertyBillingsStrict(ids);
    return new Set(ids.filter((id) => !propertyAllowsAutopay(billings.get(id))));
  } catch {
    return new Set(ids);
  }
}
