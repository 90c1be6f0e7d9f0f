// A mobile number may follow the dialling prefix 0011, and 61 with or without the national 0.
const AUSTRALIAN_MOBILE = /^(?:0011)?(?:61)?0?(4\d{8})$/;
const NORTH_AMERICAN = /^(?:\+?1)?([2-9]\d\d[2-9]\d{6})$/;

/** The number in international form, if our shared number can text it. Outside Australia that reaches North America only. */
export function textableNumber(country: string | null | undefined, phone?: string | null): string | null {
  const isAustralian = country?.trim().toUpperCase() === 'AU';
  const national = isAustralian
    ? AUSTRALIAN_MOBILE.exec(phone?.replace(/\D/g, '') ?? '')
    : NORTH_AMERICAN.exec(phone?.replace(/[^\d+]/g, '') ?? '');
  return national && `+${isAustralian ? 61 : 1}${national[1]}`;
}
