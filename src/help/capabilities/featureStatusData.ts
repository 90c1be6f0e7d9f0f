import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import { currentBusinessId } from '@/core/identity';
import { dataAndCountOf } from '@/core/net';
import { CAPABILITIES, type FeatureStatus } from './capabilities';

type FeatureStatuses = Record<string, FeatureStatus>;

export const STARTING_STATUSES: FeatureStatuses = Object.fromEntries(
  CAPABILITIES.flatMap(({ cards }) => cards).map(({ key, status }) => [key, status]),
);

const EXACT = { count: 'exact', head: true } as const;
const MANY_CLIENTS = 5;

type Counting = Parameters<typeof dataAndCountOf>[0];

/** 0 when the backend refuses or can't be reached. */
const countOf = (call: Counting): Promise<number> =>
  dataAndCountOf(call).then(
    ({ count }) => count,
    () => 0,
  );

/** Which features the business uses already. Never fails. */
export async function fetchFeatureStatuses(): Promise<FeatureStatuses> {
  const businessId = currentBusinessId();
  if (!businessId) return STARTING_STATUSES;
  const backend = getClient();
  const [profile, authorities, partners, accountants, clients, crew] = await Promise.all([
    fetchBusiness(businessId).catch(() => null),
    countOf(
      backend
        .from('payment_authorities')
        .select('id', EXACT)
        .eq('merchant_id', businessId)
        .eq('autopay_state', 'on'),
    ),
    countOf(
      backend.from('clients').select('id', EXACT).eq('user_id', businessId).not('cc_email', 'is', null),
    ),
    countOf(
      backend.from('accountant_links').select('id', EXACT).eq('user_id', businessId).is('revoked_at', null),
    ),
    countOf(
      backend.from('clients').select('id', EXACT).eq('user_id', businessId).not('archived', 'is', true),
    ),
    countOf(
      backend
        .from('business_members')
        .select('id', EXACT)
        .eq('business_id', businessId)
        .eq('is_active', true)
        .neq('user_id', businessId),
    ),
  ]);
  const inUse = (isInUse: boolean): FeatureStatus => (isInUse ? 'active' : 'setup');
  return {
    ...STARTING_STATUSES,
    morningBriefing: inUse(!!profile?.briefing_enabled),
    autoPay: inUse(authorities > 0),
    partnerCC: inUse(partners > 0),
    stripePayments: inUse(!!profile?.stripe_onboarded),
    accountantPortal: inUse(accountants > 0),
    importClients: inUse(clients > MANY_CLIENTS),
    crewMode: inUse(crew > 0),
  };
}
