import { act, fireEvent, render, screen } from '@testing-library/react';
import { useImperativeHandle } from 'react';
import { AccessibilityInfo } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import type { MapCamera, MapLineProps, MapPinProps, MapViewProps } from '@/platform/map/types';
import { loadRoadGeometry, type RoadGeometry } from '@/scheduling/roadGeometry';
import type { WeatherForecast } from '@/scheduling/weather/answer';
import { getForecast } from '@/scheduling/weather/forecast';
import { type MapMarker, ROUTE_BLUE, ROUTE_RED } from './itinerary';
import { COUNTRY_REGION } from './mapStyle';
import { type JobMapProps, JobMapView } from './JobMapView';

const fit = vi.fn<MapCamera['fit']>();
const drawn = vi.fn<(props: MapViewProps) => void>();
const map = () => drawn.mock.lastCall![0];

// The latest props are recorded so that a test can call `onReady` itself, and the ref hands out
// the `fit` spy in place of a camera.
vi.mock('@/platform/map', () => ({
  MapView(props: MapViewProps) {
    useImperativeHandle(props.ref, () => ({ fit, moveTo() {} }));
    drawn(props);
    return props.children;
  },
  MapPin: ({ label }: MapPinProps) => <li>{label}</li>,
  // A leg is drawn twice, white at width 8 and coloured at width 4. Only the coloured one is kept,
  // so there is one rule for each leg, with its colour as the title.
  MapLine: ({ color, width }: MapLineProps) => width === 4 && <hr title={color} />,
}));
vi.mock('@/scheduling/weather/forecast');
vi.mock('@/scheduling/roadGeometry', async (original) => ({
  ...(await original()),
  loadRoadGeometry: vi.fn(),
}));
const roads = vi.mocked(loadRoadGeometry);

const home = { lat: 1, lng: 1 };
const ann: MapMarker = { id: 'ann', label: 'Ann', lat: 2, lng: 2, fixedStartTime: '07:30:00' };
const bob: MapMarker = { id: 'bob', label: 'Bob', lat: 3, lng: 3 };
/**
 * Lies outside the box around home and the stops, so a camera that overlooked the roads would be
 * caught.
 */
const bend = { lat: 9, lng: 0 };
const ready: RoadGeometry = {
  status: 'ready',
  legs: [
    [home, ann],
    [ann, bend, bob],
    [bob, home],
  ],
};

// Every object is new at each render, as a host may do.
const view = (props: Partial<JobMapProps> = {}) => (
  <JobMapView {...structuredClone({ markers: [ann, bob], homeCoords: home, ...props })} />
);
/**
 * The async form lets promises settle between timers, and `act` applies the state changes they
 * cause.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const pins = () => screen.queryAllByRole('listitem');
const lines = () => screen.queryAllByRole('separator').map((line) => line.title);

async function show(props?: Partial<JobMapProps>) {
  const shown = render(view(props));
  await act(async () => map().onReady());
  return shown;
}

beforeEach(() => {
  vi.useFakeTimers();
  fit.mockClear();
  roads.mockReset().mockResolvedValue(ready);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a run has its pins, and the leg that leaves a fixed time in red over the others', async () => {
  await show();
  expect(pins().map((pin) => pin.textContent)).toEqual([
    'Ann. Fixed appointment at 7:30',
    'Bob. Stop 2',
    'Home base',
  ]);
  // Ann has the fixed time, so the leg from her to Bob is the red one. It comes last although it
  // is second in the drive.
  expect(lines()).toEqual([ROUTE_BLUE, ROUTE_BLUE, ROUTE_RED]);
  expect(document.body.textContent).toMatch(/Planned drive.*Leaving timed stop.*OpenStreetMap/);
});

// The order of the reasons matters: in the first row the home is missing too, but the missing
// stops are what is told. A latitude of 100 is off the globe, so Bob cannot be placed. The last
// three rows have nothing left to do or are not a single run, and so say nothing.
test.each<[Partial<JobMapProps>, string]>([
  [{ routeIncomplete: true, homeCoords: null }, 'Some stops have no map location. Showing available pins.'],
  [{ homeCoords: null }, 'Save your home base to show the drive.'],
  [{ markers: [ann, { ...bob, lat: 100 }] }, 'Drive line unavailable. Your stops are still shown.'],
  [{ markers: [] }, 'No jobs on this day'],
  [{ markers: [], routeIncomplete: true }, 'Some stops have no map location. Showing available pins.'],
  [{ markers: [{ ...ann, done: true }] }, ''],
  [{ numbered: false }, ''],
  [{ operatorColors: {} }, ''],
])('with %j no roads are asked for, and it says "%s"', async (props, words) => {
  await show(props);
  const texts = screen.queryAllByText(/\w/, { ignore: 'li, style' });
  // Texts are joined with commas, so a second message beside the expected one fails the test too.
  expect(texts.map((text) => text.textContent).join()).toBe(words);
  expect(roads).not.toHaveBeenCalled();
});

test('a retry gets past a remembered failure; roads that are switched off offer none', async () => {
  // The answer depends on `force`: the first load fails, and only a retry that passes `force` gets
  // 'disabled'.
  roads.mockImplementation(async (_points, force) => ({
    status: force ? 'disabled' : 'unavailable',
    legs: [],
  }));
  await show();
  fireEvent.click(screen.getByRole('button', { name: /Retry$/ }));
  // Looked for before the timers move, while the forced request is still open.
  screen.getByText('Drawing your drive…');
  await wait(0);
  screen.getByText('Your stops');
  expect(screen.queryByText('Retry')).toBeNull();
});

test('roads are asked for only while the map is seen, and serve only the run they were asked for', async () => {
  const late = Promise.withResolvers<RoadGeometry>();
  roads.mockReturnValueOnce(late.promise);
  const { rerender } = await show();
  // The map goes out of sight with the request still open. Its signal must be aborted, and the
  // answer that arrives afterwards must draw nothing.
  rerender(view({ active: false }));
  await act(async () => late.resolve(ready));
  expect([roads.mock.calls.map(([, , signal]) => signal?.aborted), lines()]).toEqual([[true], []]);

  await act(async () => rerender(view()));
  expect(lines()).toHaveLength(3);
  // This request never ends, so the lines of the old order have to go at once and not when new
  // ones arrive.
  roads.mockReturnValue(new Promise(() => {}));
  rerender(view({ markers: [bob, ann] }));
  expect(lines()).toEqual([]);
});

test('the camera takes in the roads, and moves again only for other points or at the button', async () => {
  const { rerender } = await show();
  await wait(200);
  rerender(view());
  await wait(100);
  // The last two points are opposite corners of the box around the roads: latitudes 1 to 9,
  // longitudes 0 to 3. The rerender in between brought equal points in new objects, and moved
  // nothing.
  expect(fit.mock.calls.map(([points]) => points)).toEqual([
    [home, ann, bob, { lat: 1, lng: 0 }, { lat: 9, lng: 3 }],
  ]);
  expect(roads).toHaveBeenCalledOnce();

  rerender(view({ active: false }));
  await wait(1000);
  expect(fit).toHaveBeenCalledTimes(1);
  fireEvent.click(screen.getByRole('button', { name: 'Show the whole run' }));
  rerender(view({ markers: [] }));
  await wait(300);
  // The first move was the opening one, the second came from the button and the third from the
  // emptied run, which leaves only home to frame.
  expect([fit.mock.calls.length, fit.mock.lastCall?.[0]]).toEqual([3, [home]]);
});

test('a map that is late is drawn on after four seconds, and once more when it comes', async () => {
  const logEvent = vi.spyOn(logger, 'logEvent').mockImplementation(() => {});
  // Plain `render` is used because `show` would report the map ready at once.
  render(view());
  await wait(3999);
  expect(pins()).toEqual([]);
  await wait(1);
  await wait(1000);
  const [early] = pins();
  act(() => map().onReady());
  await wait(5000);
  // The pin drawn early is no longer in the document: all three were made anew when the map came.
  // The camera moved once for each of the two drawings.
  expect([early?.isConnected, pins().length, fit.mock.calls.length]).toEqual([false, 3, 2]);
  expect(logEvent.mock.calls).toEqual([['map_ready_timeout', {}]]);
});

test.each([
  ['GB', COUNTRY_REGION.GB],
  ['UK', COUNTRY_REGION.GB],
  ['CA', COUNTRY_REGION.AU],
])('without a home, a business in %s starts on a whole country', async (country, region) => {
  // Has to come before the render, because the first region is worked out once and then kept.
  setCachedCountry(country);
  await show({ homeCoords: null });
  expect(map().initialRegion).toEqual(region);
});

// A phone that gives no answer is treated like one that asks for reduced motion.
test.each([
  ['allowed', async () => false, 7],
  ['reduced', async () => true, 0],
  ['unknown', () => Promise.reject(new Error('No answer')), 0],
])('rain where motion is %s', async (_case, isReduced, streaks) => {
  vi.spyOn(AccessibilityInfo, 'isReduceMotionEnabled').mockImplementation(isReduced);
  const selectedDate = '2026-03-10';
  const forecast = { units: { temp: '°C' }, days: [{ date: selectedDate, code: 61 }] } as WeatherForecast;
  vi.mocked(getForecast).mockResolvedValue(forecast);
  const weather = { ...home, tz: 'Australia/Brisbane' };
  const { rerender } = await show({ selectedDate, weather });
  await wait(300);
  expect(screen.getByTestId('map-weather-rain').children).toHaveLength(streaks);
  // The third argument of `fit` says whether the camera may glide, and follows the same setting as
  // the rain.
  expect(fit.mock.lastCall?.[2]).toBe(streaks > 0);

  // The forecast for the new place never arrives, so the old place's rain must not stay on the map
  // meanwhile.
  vi.mocked(getForecast).mockReturnValue(new Promise(() => {}));
  rerender(view({ selectedDate, weather: { ...weather, lat: 40 } }));
  screen.getByTestId('map-weather-neutral');
});
