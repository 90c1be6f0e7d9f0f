import type { ChosenAddress } from '@/clients/address/places';
import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import type { Row } from '@/core/database';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';
import { readPercent, type TaxForm } from './taxSetup';

const READ_MS = 8000;
const SAVE_MS = 15_000;

/** The signed-in member's business as the server knows it now, and whether they own it. */
export async function fetchInvoiceSetup(): Promise<{ profile: Row<'profiles'>; owner: boolean }> {
  // To open the wizard faster, the business that the phone remembers is read at the same time.
  const rememberedId = getCachedBusinessId();
  const [{ id: userId }, memberOf, remembered] = await Promise.all([
    fetchSignedInUser(),
    dataOf(getClient().rpc('get_business_id'), READ_MS),
    rememberedId ? Promise.allSettled([fetchBusiness(rememberedId)]) : [],
  ]);
  const businessId = memberOf || userId;
  const early = businessId === rememberedId ? remembered[0] : undefined;
  if (early?.status === 'rejected') throw early.reason;
  const profile = early?.value ?? (await fetchBusiness(businessId));
  return { profile, owner: profile.id === userId };
}

/** Returns the business's row as saved. `home` is its new address, if the owner has chosen one. */
export async function confirmInvoiceSetup(
  businessId: string,
  form: TaxForm,
  home?: ChosenAddress,
): Promise<Row<'profiles'>> {
  // `confirm_invoice_setup` writes to the business of whoever is signed in, which may be somebody else by now.
  if ((await fetchSignedInUser()).id !== businessId) throw new Error('The owner is no longer signed in');
  // The address is saved first: once the tax details are saved, the owner isn't asked again.
  if (home) {
    const { address: home_address, lat: home_lat, lng: home_lng } = home;
    // A typed address has no location. The run still starts where it did.
    const change = { home_address, ...(home_lat !== null && { home_lat, home_lng }) };
    await dataOf(
      getClient().from('profiles').update(change).eq('id', businessId).select('id').single(),
      SAVE_MS,
    );
  }
  const save = getClient().rpc('confirm_invoice_setup', {
    p_registered: form.charges === true,
    p_tax_rate: form.charges ? readPercent(form.rate) : null,
    p_registration_id: form.registration.trim(),
  });
  const saved = await dataOf(save, SAVE_MS);
  if (!saved?.id) throw new Error('The tax details were not saved');
  return saved;
}
