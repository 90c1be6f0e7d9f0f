import { type Camera, offsetOf, type Point, type Size, worldPoint } from './projection';
import type { Place } from './types';

/** How far outside of the view a pin can be, and still reach into it. */
const REACH = 96;
/** How many pins the browser of a slow phone moves smoothly. */
const MOST_UNTHINNED = 150;
/** About a pin's width */
const CELL = 20;

export const isInView = ({ x, y }: Point, { width, height }: Size): boolean =>
  Math.abs(x) <= width / 2 + REACH && Math.abs(y) <= height / 2 + REACH;

/** The spots in view. If there are many, only the topmost in each pin-sized cell, as it covers the others. */
export function spotsToDraw<Spot extends Place>(
  spots: readonly Spot[],
  zIndexOf: (spot: Spot) => number,
  view: Camera & Size,
): Spot[] {
  const inView = spots.filter((spot) => isInView(offsetOf(spot, view), view));
  if (inView.length <= MOST_UNTHINNED) return inView;

  // The cells are fixed to the world, and zooming only halves or doubles them. So the same pins stay while the map
  // moves.
  const cellsAcross = 2 ** Math.round(Math.log2(view.scale / CELL));
  const topmost = new Map<string, Spot>();
  for (const spot of inView) {
    const { x, y } = worldPoint(spot);
    const cell = `${Math.floor(x * cellsAcross)},${Math.floor(y * cellsAcross)}`;
    const rival = topmost.get(cell);
    if (!rival || zIndexOf(spot) > zIndexOf(rival)) topmost.set(cell, spot);
  }
  const drawn = new Set(topmost.values());
  return inView.filter((spot) => drawn.has(spot));
}
