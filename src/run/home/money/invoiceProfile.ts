import { useCallback, useMemo, useState } from 'react';
import type { BusinessProfile } from '@/onboarding/setupItems';

const invoiceProfileOf = (profile: BusinessProfile, creditsUsed: number) => ({
  id: profile.id,
  user_id: profile.id,
  is_gst_registered: profile.is_gst_registered,
  business_name: profile.business_name,
  business_abn: profile.business_abn,
  email: profile.email,
  phone: profile.phone,
  logo_url: profile.logo_url,
  stripe_onboarded: profile.stripe_onboarded,
  stripe_account_id: profile.stripe_account_id,
  default_autopay_limit: profile.default_autopay_limit,
  default_pass_fees: profile.default_pass_fees,
  country: profile.country || null,
  referral_fee_credits: Math.max(profile.referral_fee_credits - creditsUsed, 0),
  custom_tax_rate: profile.custom_tax_rate,
  secondary_tax_label: profile.secondary_tax_label,
  secondary_tax_rate: profile.secondary_tax_rate,
});

/**
 * What the invoice wizard needs of the business. A sent invoice takes a referral credit, which the stored
 * count shows only later: until then it is taken off here.
 */
export function useInvoiceProfile(profile: BusinessProfile | null) {
  const [credits, setCredits] = useState({ stored: 0, used: 0 });
  if (profile && !Object.is(profile.referral_fee_credits, credits.stored)) {
    const stored = profile.referral_fee_credits;
    const nowShown = Math.max(credits.stored - stored, 0);
    setCredits({ stored, used: Math.max(credits.used - nowShown, 0) });
  }

  const invoiceProfile = useMemo(
    () => profile && invoiceProfileOf(profile, credits.used),
    [profile, credits.used],
  );
  /** For each invoice that the wizard has sent. */
  const takeReferralCredit = useCallback(
    () => setCredits(({ stored, used }) => ({ stored, used: used < stored ? used + 1 : used })),
    [],
  );
  return { invoiceProfile, takeReferralCredit };
}
