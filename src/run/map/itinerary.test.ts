import { expect, test } from 'vitest';
import type { WeatherForecast } from '@/scheduling/weather/answer';
import { lockedTime, mapAtmosphere, mapItinerary, type MapMarker } from './itinerary';

const home = { lat: 90, lng: -180 };
const aStop = (fields: Partial<MapMarker> = {}): MapMarker => ({
  id: 'mow',
  label: 'Ann',
  lat: 0,
  lng: 0,
  ...fields,
});

test.each([
  ['07:05:59', '7:05'],
  ['0:00', '0:00'],
  ...['7:5', '7:05 am', '23:60', '24:00', '07:05:00.5', '', null].map((text) => [text, null]),
])('a fixed time of %j is shown as %j', (text, shown) => {
  expect(lockedTime(text)).toBe(shown);
});

test('the drive joins the places of the stops that are left, and marks the legs that leave a fixed time', () => {
  const stops = [
    aStop({ done: true, lat: NaN, fixedStartTime: '07:00' }),
    aStop({ lat: 1, fixedStartTime: 'early' }),
    aStop({ lat: 2, fixedStartTime: '09:00' }),
  ];
  expect(mapItinerary(stops, home)).toEqual({
    points: [home, { lat: 1, lng: 0 }, { lat: 2, lng: 0 }, home],
    lockedLegs: [false, false, true],
  });
});

test.each([
  ['59 stops', Array<MapMarker>(59).fill(aStop()), home, 61],
  ['60 stops', Array<MapMarker>(60).fill(aStop()), home, undefined],
  ['all done', [aStop({ done: true })], home, undefined],
  ['a stop off the earth', [aStop(), aStop({ lat: 91 })], home, undefined],
  ['no home', [aStop()], null, undefined],
])('the points of a drive with %s', (_case, stops, from, count) => {
  expect(mapItinerary(stops, from)?.points.length).toBe(count);
});

const date = '2026-03-10';
const aForecast = (code: number | null, tempMax: number | null, unit = '°C') =>
  ({ units: { temp: unit }, days: [{ date, code, tempMax }] }) as WeatherForecast;

test.each([
  ['clear at 59 °F', aForecast(0, 59, '°F'), 'cold'],
  ['clear at 85 °F', aForecast(0, 85, '°F'), 'sun'],
  ['clear at 86 °F', aForecast(0, 86, '°F'), 'hot'],
  ['clear without a temperature', aForecast(0, null), 'sun'],
  ['fog in the heat', aForecast(45, 31), 'cloud'],
  ['cloudy at 12', aForecast(3, 12), 'cold'],
  ['snow', aForecast(71, 20), 'cold'],
  ['a cold storm', aForecast(95, 5), 'rain'],
  ['unknown weather', aForecast(null, 5), 'neutral'],
  ['a day beyond the forecast', { ...aForecast(0, 20), days: [] }, 'neutral'],
])('the mood of %s', (_case, forecast, mood) => {
  expect(mapAtmosphere(forecast, date)).toBe(mood);
});
