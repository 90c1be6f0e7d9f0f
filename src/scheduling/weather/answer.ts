import { z } from 'zod';
import { buildSettings } from '@/core/buildSettings';

export interface WeatherUnits {
  temp: '°C' | '°F';
  wind: 'km/h' | 'mph';
  rain: 'mm' | 'in';
}

export type WeatherForecast = NonNullable<ReturnType<typeof parseForecast>>;
export type ForecastDay = WeatherForecast['days'][number];

/** Local hours; `to` is excluded. */
const WEATHER_BLOCKS = [
  { key: 'morning', from: 6, to: 10 },
  { key: 'midday', from: 10, to: 14 },
  { key: 'afternoon', from: 14, to: 18 },
] as const;
const WORKING_HOURS = { from: 6, to: 18 };

const WEATHER_FORECAST_DAYS = 7;

export const weatherUnitsFor = (country?: string | null): WeatherUnits =>
  country?.trim().toUpperCase() === 'US'
    ? { temp: '°F', wind: 'mph', rain: 'in' }
    : { temp: '°C', wind: 'km/h', rain: 'mm' };

/** Rounds to about a kilometre, so that places nearby share a forecast. */
const roundCoord = (degrees: number): number => Math.round(degrees * 100) / 100;
const shownCoord = (degrees: number) => roundCoord(degrees).toFixed(2);

export const forecastKey = (lat: number, lng: number, units: WeatherUnits): string =>
  [shownCoord(lat), shownCoord(lng), units.temp].join();

export function buildForecastUrl(lat: number, lng: number, timezone: string, units: WeatherUnits): string {
  const key = buildSettings.weatherKey();
  const query: Record<string, string> = {
    latitude: shownCoord(lat),
    longitude: shownCoord(lng),
    current: 'temperature_2m,relative_humidity_2m,apparent_temperature,weather_code,wind_speed_10m',
    hourly: 'temperature_2m,relative_humidity_2m,precipitation_probability,weather_code,wind_speed_10m',
    daily:
      'temperature_2m_max,temperature_2m_min,precipitation_probability_max,precipitation_sum,' +
      'weather_code,uv_index_max,sunrise,sunset',
    timezone,
    forecast_days: String(WEATHER_FORECAST_DAYS),
    ...(units.temp === '°F' && {
      temperature_unit: 'fahrenheit',
      wind_speed_unit: 'mph',
      precipitation_unit: 'inch',
    }),
    ...(key && { apikey: key }),
  };
  const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${buildSettings.weatherUrl()}/v1/forecast?${pairs.join('&')}`;
}

// The service may leave out a value.
const text = z.string().nullable().catch(null);
const number = z.number().nullable().catch(null);
const texts = z.array(text).catch([]);
const numbers = z.array(number).catch([]);

const Answer = z.object({
  current: z
    .object({
      time: text,
      temperature_2m: number,
      apparent_temperature: number,
      relative_humidity_2m: number,
      weather_code: number,
      wind_speed_10m: number,
    })
    .nullable()
    .catch(null),
  hourly: z.object({
    time: texts,
    temperature_2m: numbers,
    relative_humidity_2m: numbers,
    precipitation_probability: numbers,
    weather_code: numbers,
    wind_speed_10m: numbers,
  }),
  daily: z.object({
    time: texts,
    temperature_2m_max: numbers,
    temperature_2m_min: numbers,
    precipitation_probability_max: numbers,
    precipitation_sum: numbers,
    weather_code: numbers,
    uv_index_max: numbers,
    sunrise: texts,
    sunset: texts,
  }),
});
type Hourly = z.output<typeof Answer>['hourly'];

interface Asked {
  key: string;
  units: WeatherUnits;
  tz: string;
  fetchedAt: number;
}

/** Null for an answer without days. The answer's times are local to `tz`. */
export function parseForecast(answer: unknown, { key, units, tz, fetchedAt }: Asked) {
  const { success, data } = Answer.safeParse(answer);
  if (!success) return null;
  const { current, daily, hourly } = data;
  const days = daily.time.flatMap((date, index) => {
    if (!date) return [];
    const working = hoursOf(hourly, date, WORKING_HOURS);
    return {
      date,
      code: daily.weather_code[index] ?? null,
      tempMax: daily.temperature_2m_max[index] ?? null,
      tempMin: daily.temperature_2m_min[index] ?? null,
      rainChanceMax: daily.precipitation_probability_max[index] ?? null,
      rainSum: daily.precipitation_sum[index] ?? null,
      uvMax: daily.uv_index_max[index] ?? null,
      humidity: meanOf(working(hourly.relative_humidity_2m)),
      windMax: mostOf(working(hourly.wind_speed_10m)),
      blocks: WEATHER_BLOCKS.map((block) => {
        const within = hoursOf(hourly, date, block);
        return {
          key: block.key,
          temp: mostOf(within(hourly.temperature_2m)),
          rainChance: mostOf(within(hourly.precipitation_probability)),
          code: mostOf(within(hourly.weather_code)),
        };
      }),
      sunrise: daily.sunrise[index] ?? null,
      sunset: daily.sunset[index] ?? null,
    };
  });
  if (!days[0]) return null;
  const now =
    typeof current?.temperature_2m === 'number'
      ? {
          temp: current.temperature_2m,
          feelsLike: current.apparent_temperature,
          humidity: current.relative_humidity_2m,
          code: current.weather_code,
          wind: current.wind_speed_10m,
        }
      : null;
  return { fetchedAt, key, units, tz, now, today: current?.time?.slice(0, 10) || days[0].date, days };
}

/** Returns a function that picks the known values of these hours from a list of all hours. */
function hoursOf({ time }: Hourly, date: string, { from, to }: { from: number; to: number }) {
  const places = time.flatMap((stamp, place) => {
    const hour = Number(stamp?.slice(11, 13));
    return stamp?.startsWith(date) && hour >= from && hour < to ? place : [];
  });
  return (values: (number | null)[]) => places.flatMap((place) => values[place] ?? []);
}

const mostOf = (values: number[]) => (values.length ? Math.max(...values) : null);
const meanOf = (values: number[]) =>
  values.length ? Math.round(values.reduce((sum, value) => sum + value, 0) / values.length) : null;
