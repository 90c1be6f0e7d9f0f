import { useRef, type DOMAttributes, type MouseEvent, type PointerEvent } from 'react';
import type { Point } from './projection';

/** A finger that moves less than this has tapped. */
const TAP_SLACK = 5;

/** Reports drags, pinches and double taps to `onMove`. Points are offsets from the element's middle. */
export function useBrowserGestures(
  onMove: (from: Point, to: Point, zoom: number) => void,
): DOMAttributes<HTMLElement> {
  const fingers = useRef(new Map<number, Point>());
  const hasDragged = useRef(false);
  const lift = ({ pointerId }: PointerEvent) => void fingers.current.delete(pointerId);

  return {
    onPointerDown(event) {
      if (!fingers.current.size) hasDragged.current = false;
      fingers.current.set(event.pointerId, offsetOf(event));
    },
    onPointerMove(event) {
      const last = fingers.current.get(event.pointerId);
      if (!last) return;
      const now = offsetOf(event);
      if (!hasDragged.current && distance(last, now) < TAP_SLACK) return;
      hasDragged.current = true;
      event.currentTarget.setPointerCapture(event.pointerId);
      fingers.current.set(event.pointerId, now);
      const other = [...fingers.current.values()].find((finger) => finger !== now);
      if (other) onMove(other, other, (distance(now, other) || 1) / (distance(last, other) || 1));
      else onMove(last, now, 1);
    },
    onPointerUp: lift,
    onPointerCancel: lift,
    onPointerLeave: lift,
    onClickCapture(event) {
      if (hasDragged.current) event.stopPropagation();
      hasDragged.current = false;
    },
    onDoubleClick: (event) => onMove(offsetOf(event), offsetOf(event), 2),
  };
}

const distance = (from: Point, to: Point) => Math.hypot(to.x - from.x, to.y - from.y);

function offsetOf({ currentTarget, clientX, clientY }: MouseEvent): Point {
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  return { x: clientX - left - width / 2, y: clientY - top - height / 2 };
}
