// The dialling prefix 0011, the country code 61 and the national 0 are optional.
const AUSTRALIAN_MOBILE = /^(?:0011)?(?:61)?0?(4\d{8})$/;
const NORTH_AMERICAN = /^(?:\+?1)?([2-9]\d\d[2-9]\d{6})$/;

/**
 * The number in international form, or null if we can't text it. Businesses outside Australia text only North America.
 */
export function textableNumber(country: string | null | undefined, phone?: string | null): string | null {
  const isAustralian = country?.trim().toUpperCase() === 'AU';
  const national = isAustralian
    ? AUSTRALIAN_MOBILE.exec(phone?.replace(/\D/g, '') ?? '')
    : NORTH_AMERICAN.exec(phone?.replace(/[^\d+]/g, '') ?? '');
  return national && `+${isAustralian ? 61 : 1}${national[1]}`;
}
