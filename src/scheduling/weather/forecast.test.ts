import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { parseForecast } from './answer';
import { getForecast, WEATHER_CACHE_KEY } from './forecast';

const backend = freshBackend();
const brisbane = { lat: -27.4698, lng: 153.0251, tz: 'Australia/Brisbane', country: 'AU' };
const denver = { lat: 39.74, lng: -104.99, tz: 'America/Denver', country: ' us ' };
const FORECAST = '/weather/v1/forecast';

test('a forecast has the days, the clock and the units of its place', async () => {
  setClock('2025-04-10T07:30[Australia/Brisbane]');
  const here = await getForecast(brisbane);
  vi.stubEnv('EXPO_PUBLIC_WEATHER_KEY', 'paid');
  const there = await getForecast(denver);
  vi.unstubAllEnvs();
  expect(here).toMatchObject({
    key: '-27.47,153.03,°C',
    today: '2025-04-10',
    now: { code: 1 },
    days: [{ date: '2025-04-10', tempMax: 24, blocks: [{ key: 'morning' }, {}, {}] }, {}, {}, {}, {}, {}, {}],
  });
  expect(there).toMatchObject({
    key: '39.74,-104.99,°F',
    today: '2025-04-09',
    days: { 0: { tempMax: 75.2 } },
  });
  const asked = new URLSearchParams(backend.faults.requests({ path: FORECAST })[1]!.query);
  expect([asked.get('wind_speed_unit'), asked.get('apikey')]).toEqual(['mph', 'paid']);
});

test.each([
  ['29 minutes old', 'serves without a request', 29, brisbane, 'kept'],
  ['31 minutes old', 'is replaced', 31, brisbane, 'new'],
  ['31 minutes old, without a network', 'still serves', 31, brisbane, 'kept', 'cut'],
  ['13 hours old, without a network', 'is no use', 13 * 60, brisbane, null, 'cut'],
  ['for another place', 'is no use', 1, { ...brisbane, lat: -27.48 }, null, 'cut'],
  ['in other units', 'is no use', 1, { ...brisbane, country: 'US' }, null, 'cut'],
  ['31 minutes old', 'outlives an answer without days', 31, brisbane, 'kept', { status: 200, body: {} }],
  ['31 minutes old', "outlives a hotel's log-in page", 31, brisbane, 'kept', { status: 200 }],
] as const)('a kept forecast %s %s', async (_case, _outcome, minutes, place, expected, fault?) => {
  backend.faults.reset();
  const kept = { key: '-27.47,153.03,°C', days: [], fetchedAt: Date.now() - minutes * 60_000 };
  await storage.set(WEATHER_CACHE_KEY, JSON.stringify(kept));
  if (fault) backend.faults.next({ path: FORECAST }, fault);

  const forecast = await getForecast(place);
  expect(forecast && (forecast.days.length ? 'new' : 'kept')).toBe(expected);
  expect(backend.faults.requests({ path: FORECAST })).toHaveLength(minutes === 29 ? 0 : 1);
  const stored = JSON.parse((await storage.get(WEATHER_CACHE_KEY))!);
  expect(stored).toEqual(expected === 'new' ? forecast : kept);
});

test('the working day counts from six to six, with what the service knows of it', () => {
  const hours = ['05:00', '06:00', '09:00', '10:00', '17:00', '18:00'];
  const answer = {
    daily: { time: ['2025-04-10'], weather_code: ['rain'] },
    hourly: {
      time: hours.map((hour) => `2025-04-10T${hour}`),
      relative_humidity_2m: [99, 60, null, 71, 70, 99],
      wind_speed_10m: [90, 10, 12, 11, 9, 90],
      weather_code: [95, 1, 61, 3, 0, 95],
      temperature_2m: [0, 14, 18, null],
    },
  };
  const asked = {
    key: '',
    units: { temp: '°C', wind: 'km/h', rain: 'mm' },
    tz: 'UTC',
    fetchedAt: 0,
  } as const;
  expect(parseForecast(answer, asked)).toMatchObject({
    now: null,
    today: '2025-04-10',
    days: [
      {
        code: null,
        tempMax: null,
        humidity: 67,
        windMax: 12,
        blocks: [
          { key: 'morning', temp: 18, rainChance: null, code: 61 },
          { key: 'midday', temp: null, rainChance: null, code: 3 },
          { key: 'afternoon', temp: null, rainChance: null, code: 0 },
        ],
      },
    ],
  });
});
