import { abortAfter } from '@/core/net';
import { storage } from '@/platform/storage';
import {
  buildForecastUrl,
  forecastKey,
  parseForecast,
  weatherUnitsFor,
  type WeatherForecast,
} from './answer';

export const WEATHER_CACHE_KEY = 'tavrel.weather.forecast.v1';
const WEATHER_FRESH_MS = 30 * 60_000;
/** The oldest forecast that is shown if no new one arrives */
const WEATHER_STALE_MS = 12 * 60 * 60_000;
const WEATHER_FETCH_TIMEOUT_MS = 8000;

export interface WeatherPlace {
  lat: number;
  lng: number;
  /** The business's zone */
  tz: string;
  /** The business's country: it chooses the units. */
  country?: string | null;
}

interface Surroundings {
  now?: () => number;
  fetch?: (url: string, init: { signal: AbortSignal }) => Promise<Response>;
}

/** The week's weather; null when neither the service nor the phone knows it. Never fails. */
export async function getForecast(
  place: WeatherPlace,
  options: Surroundings = {},
): Promise<WeatherForecast | null> {
  const { now = Date.now } = options;
  const asked = now();
  const key = forecastKey(place.lat, place.lng, weatherUnitsFor(place.country));
  const kept = await readCachedForecast();
  const age = kept?.key === key ? asked - kept.fetchedAt : Infinity;
  if (age < WEATHER_FRESH_MS) return kept;
  return (await fetchForecast(place, options)) ?? (age < WEATHER_STALE_MS ? kept : null);
}

async function fetchForecast(
  { lat, lng, tz, country }: WeatherPlace,
  { now = Date.now, fetch = globalThis.fetch }: Surroundings = {},
): Promise<WeatherForecast | null> {
  const limit = abortAfter(WEATHER_FETCH_TIMEOUT_MS);
  try {
    const units = weatherUnitsFor(country);
    const response = await fetch(buildForecastUrl(lat, lng, tz, units), { signal: limit.signal });
    if (!response.ok) return null;
    const key = forecastKey(lat, lng, units);
    const forecast = parseForecast(await response.json(), { key, units, tz, fetchedAt: now() });
    // The phone keeps only the latest forecast.
    if (forecast) await storage.set(WEATHER_CACHE_KEY, JSON.stringify(forecast)).catch(() => {});
    return forecast;
  } catch {
    return null;
  } finally {
    limit.clear();
  }
}

async function readCachedForecast(): Promise<WeatherForecast | null> {
  try {
    const kept = JSON.parse((await storage.get(WEATHER_CACHE_KEY)) ?? 'null') as WeatherForecast | null;
    return typeof kept?.key === 'string' && Array.isArray(kept.days) ? kept : null;
  } catch {
    return null;
  }
}
