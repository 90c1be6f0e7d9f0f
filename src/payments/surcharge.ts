/** From midnight before 1 October 2026, eastern time, Australian businesses may not pass card fees on. */
export const AU_NO_SURCHARGE_FROM_MS = Date.parse('2026-09-30T14:00:00Z');

type Country = string | null | undefined;

const isAustralia = (country: Country): boolean => country?.trim().toUpperCase() === 'AU';

export const noSurcharge = (country: Country, atMs = Date.now()): boolean =>
  isAustralia(country) && atMs >= AU_NO_SURCHARGE_FROM_MS;

export const surchargeEndingSoon = (country: Country, atMs = Date.now()): boolean =>
  isAustralia(country) && atMs < AU_NO_SURCHARGE_FROM_MS;
