import { getClient } from '@/core/backend/state';
import { resolveBusinessTz } from '@/core/businessDay';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { mileageTz } from '../../../supabase/functions/_shared/zone';
import { CALL_MS, canManageMileage, signedInIds, roleNow } from './member';
import { normaliseRates } from './rates';
import type { MileageContext } from './records';
import { fetchMileageSettings } from './settingsData';
import { loadAllVehicles } from './vehicleData';

/** Throws when nobody is signed in, or the backend can't be reached. */
export async function loadMileageContext(): Promise<MileageContext> {
  const member = { ...signedInIds(), role: roleNow() };
  const { businessId } = member;
  const [profile, rates, settings, allVehicles] = await Promise.all([
    fetchProfile(businessId),
    fetchRates(),
    canManageMileage(member) ? fetchMileageSettings(businessId) : null,
    loadAllVehicles(member),
  ]);
  const country = profile.country?.trim().toUpperCase() ?? '';
  const { home_lat: lat, home_lng: lng } = profile;
  return {
    ...member,
    country,
    tz: mileageTz(profile.tzid, country) ?? resolveBusinessTz(profile.tzid),
    start:
      lat === null || lng === null
        ? null
        : { point: { lat, lng }, label: profile.home_address?.trim() || t('mileage.startLocation') },
    settings,
    vehicles: allVehicles.filter(({ archived }) => !archived),
    allVehicles,
    rates: rates.filter((rate) => rate.country === country),
  };
}

const fetchProfile = (businessId: string) =>
  dataOf(
    getClient()
      .from('businesses')
      .select('country, tzid, home_lat, home_lng, home_address')
      .eq('id', businessId)
      .single(),
    CALL_MS,
  );

/** None if they can't be read: then the rates apply that the app was built with. */
const fetchRates = () =>
  dataOf(getClient().from('mileage_rates').select('country, from_date, cents_per_mile, source_url'), CALL_MS)
    .then(normaliseRates)
    .catch(() => []);
