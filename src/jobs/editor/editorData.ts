import { fetchServices, type UserService } from '../fields/services';
import { compareTexts } from '@/core/compareTexts';
import { fetchClientProperties } from '@/clients/properties/properties';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { DataError, dataOf } from '@/core/net';
import { loadTeamDirectory, type TeamMember } from '@/core/teamDirectory';
import type { ServicePreset } from '@/invoicing/lines/ServiceSelector';
import { compareNames } from '../../../supabase/functions/_shared/names';
import type { Places } from './edit';

/** The members to whom a job can be given; empty for an owner who works alone. */
export async function loadTeam(): Promise<TeamMember[]> {
  const businessId = getCachedBusinessId();
  const team = businessId ? await loadTeamDirectory(businessId, { activeOnly: true }) : [];
  if (team.length < 2) return [];
  return [...team].sort((a, b) => compareTexts(a.role, b.role) || compareNames(nameOf(a), nameOf(b)));
}

export const nameOf = ({ display_name }: TeamMember): string => display_name ?? '';

/** Throws if the answer doesn't come in time. The job's place can't be changed then. */
export async function loadPlaces(clientId: string, propertyId?: string | null): Promise<Places> {
  const readMain = dataOf(
    getClient().from('clients').select('address_text, lat, lng').eq('id', clientId).maybeSingle(),
    8000,
  ).catch((failure) => {
    if (failure instanceof DataError) return null;
    throw failure;
  });
  const [further, main] = await Promise.all([fetchClientProperties(clientId, propertyId), readMain]);
  return { further, main };
}

/** The columns that a screen may not have loaded. */
export const loadMissingColumns = (jobId: string) =>
  dataOf(
    getClient().from('jobs').select('helper_id, extra_items, clients(unit_billing)').eq('id', jobId).single(),
  );

/** The services with a fixed price; with `withUnitBilled` also those billed by quantity. */
export async function loadPresets(withUnitBilled = false): Promise<ServicePreset[]> {
  const businessId = getCachedBusinessId();
  const services = businessId ? await fetchServices(businessId) : [];
  return services.filter((service) => withUnitBilled || !isUnitBilled(service)).map(toPreset);
}

const isUnitBilled = ({ is_unit_billing, unit_line_items_template: lines }: UserService): boolean =>
  !!is_unit_billing || (Array.isArray(lines) && lines.length > 0);

const toPreset = ({ service_name, default_price, duration_minutes }: UserService): ServicePreset => ({
  name: service_name,
  price: default_price ?? '',
  ...(duration_minutes && duration_minutes > 0 && { duration: duration_minutes }),
});
