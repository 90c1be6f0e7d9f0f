import { clockTime } from '@/i18n/dates';
import type { ForecastDay, WeatherForecast, WeatherUnits } from './answer';

// What the screens say of a forecast.

const RAIN_LIKELY_PCT = 60;

/** The service's weather codes: the highest code of each range, and its kind of weather. */
const KINDS = [
  [0, 'clear'],
  [2, 'partlyCloudy'],
  [3, 'cloudy'],
  [48, 'fog'],
  [57, 'drizzle'],
  [67, 'rain'],
  [77, 'snow'],
  [82, 'showers'],
  [86, 'snow'],
  [Infinity, 'storm'],
] as const;
export type WeatherKind = (typeof KINDS)[number][1];

const ICONS = {
  clear: 'sunny-outline',
  partlyCloudy: 'partly-sunny-outline',
  cloudy: 'cloud-outline',
  fog: 'cloud-outline',
  drizzle: 'rainy-outline',
  rain: 'rainy-outline',
  showers: 'rainy-outline',
  snow: 'snow-outline',
  storm: 'thunderstorm-outline',
} as const satisfies Record<WeatherKind, string>;

export const weatherKind = (code: number | null): WeatherKind =>
  (code !== null && KINDS.find(([highest]) => code <= highest)?.[1]) || 'cloudy';

export const weatherIcon = (code: number | null) => ICONS[weatherKind(code)];

export const dayWeather = (forecast: WeatherForecast | null, date: string): ForecastDay | null =>
  forecast?.days.find((day) => day.date === date) ?? null;

const nowOn = (forecast: WeatherForecast | null, date: string) =>
  forecast?.today === date ? forecast.now : null;

/** The current temperature for today, else the day's highest. */
export const chipTemp = (forecast: WeatherForecast | null, date: string): number | null =>
  nowOn(forecast, date)?.temp ?? dayWeather(forecast, date)?.tempMax ?? null;

export const chipCode = (forecast: WeatherForecast | null, date: string): number | null =>
  nowOn(forecast, date)?.code ?? dayWeather(forecast, date)?.code ?? null;

export const rainLikely = (day?: Pick<ForecastDay, 'rainChanceMax'> | null): boolean =>
  (day?.rainChanceMax ?? 0) >= RAIN_LIKELY_PCT;

export const formatTemp = (value: number | null | undefined, units: WeatherUnits): string =>
  formatted(value, units.temp);

export const formatPct = (value?: number | null): string => formatted(value, '%');

const formatted = (value: number | null | undefined, unit: string) =>
  typeof value === 'number' ? `${Math.round(value)}${unit}` : '–';

/** The clock time in a text such as "2025-04-10T06:05", not converted to the phone's zone; "" if it has none. */
export function formatClock(text: string | null | undefined, locale: string): string {
  const [, clock = ''] = /^\d{4}-\d{2}-\d{2}[T ](\d{2}:\d{2})/.exec(text ?? '') ?? [];
  return clockTime(clock, locale);
}
