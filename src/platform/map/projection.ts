import type { Insets, MapRegion, Place } from './types';

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** The world point in the view's middle, and the whole world's width in pixels. */
export interface Camera extends Point {
  scale: number;
}

/** From the whole world to about a metre per pixel */
const SCALES = { least: 256, most: 2 ** 25 };
/** A lone place is shown with some of its surroundings. */
const NEAREST_FIT = 2 ** 23;
/** Where the projection ends */
const MOST_LATITUDE = 85;

export const NO_INSETS: Insets = { top: 0, right: 0, bottom: 0, left: 0 };

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

/** The Mercator projection, from 0, 0 in the north-west to 1, 1. */
export function worldPoint({ lat, lng }: Place): Point {
  const radians = (clamp(lat, -MOST_LATITUDE, MOST_LATITUDE) * Math.PI) / 180;
  return { x: 0.5 + lng / 360, y: 0.5 - Math.atanh(Math.sin(radians)) / (2 * Math.PI) };
}

/** How far from the view's middle a place is drawn. */
export function offsetOf(place: Place, camera: Camera): Point {
  const { x, y } = worldPoint(place);
  return { x: (x - camera.x) * camera.scale, y: (y - camera.y) * camera.scale };
}

export const cornersOf = ({ latitude, longitude, latitudeDelta, longitudeDelta }: MapRegion): Place[] =>
  [-0.5, 0.5].map((half) => ({
    lat: latitude + half * latitudeDelta,
    lng: longitude + half * longitudeDelta,
  }));

export function cameraShowing(
  places: readonly Place[],
  { top, right, bottom, left }: Insets,
  size: Size,
): Camera {
  const points = places.map(worldPoint);
  const across = extentOf(points.map(({ x }) => x));
  const down = extentOf(points.map(({ y }) => y));
  const fitting = Math.min(
    Math.max(1, size.width - left - right) / across.length,
    Math.max(1, size.height - top - bottom) / down.length,
  );
  const scale = clamp(fitting, SCALES.least, NEAREST_FIT);
  return {
    x: across.middle + (right - left) / 2 / scale,
    y: down.middle + (bottom - top) / 2 / scale,
    scale,
  };
}

function extentOf(values: number[]) {
  const [least, most] = [Math.min(...values), Math.max(...values)];
  return { middle: (least + most) / 2, length: most - least };
}

/** Enlarges the map `zoom` times, and moves what was at `from` to `to`. Both are offsets from the view's middle. */
export function moved(camera: Camera, from: Point, to: Point, zoom: number): Camera {
  const scale = clamp(camera.scale * zoom, SCALES.least, SCALES.most);
  return {
    x: camera.x + from.x / camera.scale - to.x / scale,
    y: camera.y + from.y / camera.scale - to.y / scale,
    scale,
  };
}

/** The camera at a `share` from 0 to 1 of the way between two others. Everything in view moves in a straight line. */
export function between(from: Camera, to: Camera, share: number): Camera {
  const mix = (first: number, last: number) => first + (last - first) * share;
  return { x: mix(from.x, to.x), y: mix(from.y, to.y), scale: 1 / mix(1 / from.scale, 1 / to.scale) };
}
