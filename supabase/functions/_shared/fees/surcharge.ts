/** From 1 October 2026, eastern time, Australian businesses may not pass card fees on. */
export const AU_NO_SURCHARGE_FROM_MS = Date.parse('2026-09-30T14:00:00Z');

export type CountryCode = string | null | undefined;

export const isAustralia = (country: CountryCode): boolean => country?.trim().toUpperCase() === 'AU';

export const noSurcharge = (country: CountryCode, atMs = Date.now()): boolean =>
  isAustralia(country) && atMs >= AU_NO_SURCHARGE_FROM_MS;

export const surchargeEndingSoon = (country: CountryCode, atMs = Date.now()): boolean =>
  isAustralia(country) && atMs < AU_NO_SURCHARGE_FROM_MS;

const effectivePassFees = (country: CountryCode, passFees: boolean, atMs = Date.now()): boolean =>
  passFees && !noSurcharge(country, atMs);

interface PassFeesChoices {
  /** The client has signed a price that includes all fees. */
  isPriceAgreed?: boolean;
  invoiceOverride?: boolean | null;
  jobOverride?: boolean | null;
  clientPref?: boolean | null;
  businessDefault?: boolean | null;
  country?: CountryCode;
  /** Milliseconds since the epoch. */
  at?: number;
}

/** Whether the client pays the card fee. Of several choices, the most specific counts. */
export function resolvePassFees(choices: PassFeesChoices): boolean {
  const { isPriceAgreed, invoiceOverride, jobOverride, clientPref, businessDefault, country, at } = choices;
  if (isPriceAgreed) return false;
  return effectivePassFees(
    country,
    invoiceOverride ?? jobOverride ?? clientPref ?? businessDefault ?? true,
    at,
  );
}
