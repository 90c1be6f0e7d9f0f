import type { BiasPoint, PlacePrediction } from '../../../supabase/functions/_shared/places';

export type { BiasPoint, PlacePrediction };

/** The coordinates are null if the user kept the typed text. */
export interface ChosenAddress {
  address: string;
  lat: number | null;
  lng: number | null;
}

export const placeLines = ({ description, structured_formatting: parts }: PlacePrediction) => ({
  title: parts?.main_text || description,
  detail: parts?.secondary_text,
});

/** A coordinate of 0 counts as unknown. */
export const biasPointOf = (lat?: number | null, lng?: number | null): BiasPoint | null =>
  lat && lng ? { lat, lng } : null;

/** The first candidate that is a country code, as the service spells it. */
export function resolvePlacesCountry(...candidates: (string | null | undefined)[]): string | null {
  const code = candidates.map((text) => text?.trim() ?? '').find((text) => /^[a-z]{2}$/i.test(text));
  return code?.toLowerCase().replace('uk', 'gb') ?? null;
}

/** Requests with the same token are billed as one search. */
export const newSearchToken = (): string => `${Date.now()}_${Math.random().toString(16).slice(2)}`;

export const mergePlacePredictions = <Place extends { place_id?: string }>(
  first: readonly Place[],
  second: readonly Place[],
): Place[] =>
  [...first, ...second].filter(
    ({ place_id }, index, all) => place_id && all.findIndex((other) => other.place_id === place_id) === index,
  );

const COUNTRY_NAME = /^(australia|new zealand|united states|usa|united kingdom|uk|canada|ireland)$/i;

export function stripCountry(address: string): string {
  const parts = address
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);
  return parts.filter((part, i) => i === 0 || i < parts.length - 1 || !COUNTRY_NAME.test(part)).join(', ');
}
