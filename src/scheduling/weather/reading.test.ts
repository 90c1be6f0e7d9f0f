import { expect, test } from 'vitest';
import type { ForecastDay, WeatherForecast } from './answer';
import { chipCode, chipTemp, formatClock, formatPct, formatTemp, rainLikely, weatherKind } from './reading';

const day = (date: string) => ({ date, tempMax: 24, code: 61 }) as ForecastDay;
const now = { temp: 18, feelsLike: 17, humidity: 50, code: 0, wind: 5 };
const forecast = (known: Partial<WeatherForecast>) =>
  ({ today: '2025-04-10', days: [day('2025-04-10'), day('2025-04-11')], ...known }) as WeatherForecast;

test.each([
  ['today as it is now', forecast({ now }), '2025-04-10', 18, 0],
  ['now without a code', forecast({ now: { ...now, code: null } }), '2025-04-10', 18, 61],
  ['today without the present', forecast({ now: null }), '2025-04-10', 24, 61],
  ['tomorrow', forecast({ now }), '2025-04-11', 24, 61],
  ['a day beyond the forecast', forecast({ now }), '2025-04-20', null, null],
  ['no forecast', null, '2025-04-10', null, null],
])('the weather of a day: %s', (_case, known, date, temp, code) => {
  expect([chipTemp(known, date), chipCode(known, date)]).toEqual([temp, code]);
});

test('each code has its kind', () => {
  const codes = [null, 0, 2, 3, 48, 57, 67, 77, 82, 86, 95];
  expect(codes.map(weatherKind).join(' ')).toBe(
    'cloudy clear partlyCloudy cloudy fog drizzle rain snow showers snow storm',
  );
});

test('numbers and times as a person reads them', () => {
  const units = { temp: '°C', wind: 'km/h', rain: 'mm' } as const;
  expect([formatTemp(21.5, units), formatTemp(null, units), formatPct(59.5)]).toEqual(['22°C', '–', '60%']);
  expect([60, 59].map((rainChanceMax) => rainLikely({ rainChanceMax }))).toEqual([true, false]);
  const times = ['2025-04-10T06:05', '2025-04-10T18:20:00+10:00', '2025-04-10', 'soon', null];
  expect(times.map((time) => formatClock(time, 'en-US'))).toEqual(['6:05 AM', '6:20 PM', '', '', '']);
});
