/*
 * Answers forecast questions from the fixed list `DAYS`, which is the same for every place:
 * latitude and longitude are checked but change nothing. `forecast` checks the query, dates the
 * list from today in the zone asked for and spreads each day over 24 hours in the units asked for.
 * `columnsOf` then turns the rows into one list per value.
 */
import { Temporal } from 'temporal-polyfill';
import { z } from 'zod';
import type { Service } from '../region.ts';

/** The days from today on: weather code, highest temperature, chance of rain, millimetres. */
const DAYS = [
  [1, 24, 5, 0],
  [2, 27, 10, 0],
  [61, 19, 85, 14],
  [3, 21, 30, 0],
  [0, 31, 0, 0],
  [95, 26, 90, 22],
  [80, 20, 65, 6],
] as const;
const COOLER_AT_NIGHT = 9;

/**
 * Temporal throws on an unknown zone, while `refine` needs a plain false to report it as a
 * validation error.
 */
function isZone(zone: string): boolean {
  try {
    return !!Temporal.Now.zonedDateTimeISO(zone);
  } catch {
    return false;
  }
}

/**
 * Query values arrive as text, so numbers are coerced. At least one day is required, because
 * `forecast` takes the current hour from the first day and `columnsOf` reads the names from the
 * first row.
 */
const Question = z.object({
  latitude: z.coerce.number().min(-90).max(90),
  longitude: z.coerce.number().min(-180).max(180),
  timezone: z.string().refine(isZone, 'Invalid timezone'),
  forecast_days: z.coerce.number().int().min(1).max(DAYS.length),
  temperature_unit: z.enum(['celsius', 'fahrenheit']).default('celsius'),
  wind_speed_unit: z.enum(['kmh', 'mph']).default('kmh'),
  precipitation_unit: z.enum(['mm', 'inch']).default('mm'),
});

/** Needs no key. */
export const weatherService: Service = (request) => forecast(request, Temporal.Now.instant());

export async function forecast(request: Request, at: Temporal.Instant): Promise<Response> {
  const { pathname, searchParams } = new URL(request.url);
  if (pathname !== '/weather/v1/forecast') return refuse(404, 'Not Found');
  const question = Question.safeParse(Object.fromEntries(searchParams));
  if (!question.success) return refuse(400, z.prettifyError(question.error));

  const { timezone, forecast_days, ...units } = question.data;
  // The zone decides which day is today: at 23:30 UTC it is already 09:30 of the next day at
  // UTC+10.
  const now = at.toZonedDateTimeISO(timezone);
  // `DAYS` is metric, so only the other units need a conversion: 24 degrees Celsius become 75.2
  // Fahrenheit.
  const degrees = (celsius: number) =>
    rounded(units.temperature_unit === 'celsius' ? celsius : celsius * 1.8 + 32);
  const speed = (kmh: number) => rounded(units.wind_speed_unit === 'kmh' ? kmh : kmh / 1.609);
  const amount = (mm: number) => rounded(units.precipitation_unit === 'mm' ? mm : mm / 25.4);

  const days = DAYS.slice(0, forecast_days).map(([code, max, rainChance, rain], index) => {
    const date = now.toPlainDate().add({ days: index }).toString();
    return { date, code, max, rainChance, rain };
  });
  const hours = days.flatMap((day) =>
    Array.from({ length: 24 }, (_, hour) => {
      // Warmest at three in the afternoon
      const warmth = (1 + Math.cos(((hour - 15) / 12) * Math.PI)) / 2;
      // `warmth` runs from 1 at 15:00 to 0 at 03:00. The first day thus has 24 degrees, 50 %
      // humidity and 18 km/h of wind at 15:00, but 15 degrees, 85 % and 6 km/h at 03:00. Before
      // noon the chance of rain is halved and the code capped at 3: the third day has 43 % and
      // code 3, then 85 % and code 61.
      return {
        time: `${day.date}T${String(hour).padStart(2, '0')}:00`,
        temperature_2m: degrees(day.max - COOLER_AT_NIGHT * (1 - warmth)),
        relative_humidity_2m: Math.round(85 - 35 * warmth),
        precipitation_probability: hour < 12 ? Math.round(day.rainChance / 2) : day.rainChance,
        weather_code: hour < 12 ? Math.min(day.code, 3) : day.code,
        wind_speed_10m: speed(6 + 12 * warmth),
      };
    }),
  );
  // The first 24 rows belong to today, one for each hour even when the clocks change, so the hour
  // is the index.
  const current = hours[now.hour]!;
  return Response.json({
    current: { ...current, apparent_temperature: current.temperature_2m },
    hourly: columnsOf(hours),
    daily: columnsOf(
      days.map(({ date, code, max, rainChance, rain }) => ({
        time: date,
        temperature_2m_max: degrees(max),
        temperature_2m_min: degrees(max - COOLER_AT_NIGHT),
        precipitation_probability_max: rainChance,
        precipitation_sum: amount(rain),
        weather_code: code,
        uv_index_max: rainChance > 50 ? 3 : 8,
        sunrise: `${date}T06:05`,
        sunset: `${date}T18:20`,
      })),
    ),
  });
}

const refuse = (status: number, reason: string) => Response.json({ error: true, reason }, { status });

const rounded = (value: number) => Math.round(value * 10) / 10;

/** The service answers with a list for each value. */
const columnsOf = <Row extends object>(rows: Row[]) =>
  Object.fromEntries(Object.keys(rows[0]!).map((name) => [name, rows.map((row) => row[name as keyof Row])]));
