// @ts-expect-error It has no types.
import { Point, solve } from 'salesman.js';
import { test } from 'vitest';
import { haversineKm, orderRoundTrip, type Stop } from './route';

const home = { id: 'home', lat: -27.47, lng: 153.03 };

test.for([12, 60])('a day of %i stops', async (count, { bench }) => {
  // The id is the index, which lets `ours` turn the ordered ids back into stops.
  const stops = Array.from({ length: count }, (_, index) => ({
    id: String(index),
    lat: home.lat + Math.cos(index * 12.9) / 5,
    lng: home.lng + Math.sin(index * 78.2) / 5,
  }));
  const ours = () => orderRoundTrip(stops, home).ids.map((id) => stops[Number(id)]!);

  // `salesman.js` plans a round trip from the first point, on a flat map.
  const places = [home, ...stops];
  // A degree of longitude shrinks with the cosine of the latitude, here to about 0.89 of a degree
  // of latitude. Without this factor, the flat map would be stretched from east to west.
  const narrowing = Math.cos((home.lat * Math.PI) / 180);
  const points = places.map(({ lat, lng }) => new Point(lng * narrowing, lat));
  const theirs = () =>
    solve(points)
      .slice(1)
      .map((index: number) => places[index]!);

  await bench.compare(
    bench(`ours, ${lengthOf(ours())} km`, () => void ours()),
    bench(`salesman.js, ${lengthOf(theirs())} km`, () => void theirs()),
  );
});

function lengthOf(stops: Stop[]): string {
  // Both plans are measured from home and back with the same distances. `slice(1)` shifts the
  // index, so `way[index]` is the point before `stop`.
  const way = [home, ...stops, home];
  return way
    .slice(1)
    .reduce((km, stop, index) => km + haversineKm(way[index]!, stop), 0)
    .toFixed(1);
}
