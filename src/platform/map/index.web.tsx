import {
  createContext,
  useContext,
  useEffect,
  useEffectEvent,
  useMemo,
  useState,
  type CSSProperties,
  type SyntheticEvent,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { type Camera, moved, offsetOf, type Size } from './projection';
import { isInView, spotsToDraw } from './thinning';
import type {
  MapLine as Line,
  MapPin as Pin,
  MapPins as Pins,
  MapStyleRule,
  MapView as MapViewType,
} from './types';
import { useBrowserMapCamera } from './useBrowserMapCamera';
import { useBrowserGestures } from './useBrowserGestures';

// A browser's map has no streets: pins and lines lie in their true places on squared paper.

/** Pins and lines are positioned again when the map has moved by one square. In between, their parent moves. */
const SQUARE = 48;
/** Used until the view is measured */
const USUAL_SIZE: Size = { width: 360, height: 300 };

const Sheet = createContext<Camera & Size>({ x: 0, y: 0, scale: 1, ...USUAL_SIZE });

export const mapLicences = (): string | undefined => undefined;

export const MapView: MapViewType = ({ ref, initialRegion, mapStyle, onReady, onPress, children }) => {
  const [size, setSize] = useState(USUAL_SIZE);
  const { camera, change } = useBrowserMapCamera(ref, initialRegion, size);
  const gestures = useBrowserGestures((from, to, zoom) => change((before) => moved(before, from, to, zoom)));
  const tellReady = useEffectEvent(onReady);
  useEffect(() => tellReady(), []);

  const { scale } = camera;
  const snapped = (value: number) => (Math.round((value * scale) / SQUARE) * SQUARE) / scale;
  const x = snapped(camera.x);
  const y = snapped(camera.y);
  const sheet = useMemo(() => ({ x, y, scale, ...size }), [x, y, scale, size]);
  const left = size.width / 2 + (x - camera.x) * scale;
  const top = size.height / 2 + (y - camera.y) * scale;

  return (
    <View
      // The width is 0 while the map isn't displayed.
      onLayout={({
        nativeEvent: {
          layout: { width, height },
        },
      }) => width > 0 && setSize({ width, height })}
      style={StyleSheet.absoluteFill}
    >
      <div
        {...gestures}
        data-testid="map"
        onClick={onPress}
        style={{ ...paper, backgroundColor: landColor(mapStyle), backgroundPosition: `${left}px ${top}px` }}
      >
        <div style={{ position: 'absolute', transform: `translate(${left}px, ${top}px)` }}>
          <Sheet value={sheet}>{children}</Sheet>
        </div>
      </div>
    </View>
  );
};

const landColor = (rules: MapStyleRule[]) =>
  rules.find((rule) => !rule.featureType && rule.elementType === 'geometry')?.stylers[0]?.color;

const ABOVE_LINES = 1000;
const ABOVE_PINS = 2000;

export const MapPin: Pin = (props) => {
  const { at, label, title, description, anchor = 'bottom', zIndex = 0, opacity, color, onPress } = props;
  const sheet = useContext(Sheet);
  const [isOpen, setIsOpen] = useState(false);
  const { x, y } = offsetOf(at, sheet);
  if (!isInView({ x, y }, sheet)) return null;

  function press(event: SyntheticEvent): void {
    event.stopPropagation();
    setIsOpen(!!title);
    onPress?.();
  }

  return (
    <div
      role="button"
      aria-label={label}
      tabIndex={0}
      onClick={press}
      onKeyDown={(event) => ['Enter', ' '].includes(event.key) && press(event)}
      onBlur={() => setIsOpen(false)}
      style={{
        ...pin,
        ...anchors[anchor],
        left: x,
        top: y,
        opacity,
        zIndex: isOpen ? ABOVE_PINS : ABOVE_LINES + zIndex,
      }}
    >
      {props.children ?? <div style={{ ...drop, backgroundColor: color }} />}
      {isOpen && (
        // The bubble opens towards the middle, where there is room.
        <div style={{ ...bubble, [x > 0 ? 'right' : 'left']: '100%' }}>
          <strong>{title}</strong>
          <div>{description}</div>
        </div>
      )}
    </div>
  );
};

export const MapPins: Pins = ({ spots, zIndexOf, renderPin }) =>
  spotsToDraw(spots, zIndexOf, useContext(Sheet)).map((spot) => renderPin(spot));

export const MapLine: Line = ({ points, color, width, zIndex }) => {
  const sheet = useContext(Sheet);
  const path = points
    .map((place) => offsetOf(place, sheet))
    .map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`);
  return (
    <svg aria-hidden width={1} height={1} style={{ ...line, zIndex }}>
      <polyline points={path.join(' ')} stroke={color} strokeWidth={width} />
    </svg>
  );
};

const RULING = 'rgba(255, 255, 255, 0.6) 1px, transparent 1px';

const paper: CSSProperties = {
  position: 'absolute',
  inset: 0,
  overflow: 'clip',
  backgroundImage: `linear-gradient(${RULING}), linear-gradient(to right, ${RULING})`,
  backgroundSize: `${SQUARE}px ${SQUARE}px`,
  cursor: 'grab',
  touchAction: 'none',
  userSelect: 'none',
  WebkitUserSelect: 'none', // Safari
};

const pin: CSSProperties = {
  position: 'absolute',
  display: 'flex',
  justifyContent: 'center',
  width: 'max-content',
  cursor: 'pointer',
};

const anchors: Record<'bottom' | 'centre', CSSProperties> = {
  bottom: { transform: 'translate(-50%, -100%)' },
  centre: { transform: 'translate(-50%, -50%)' },
};

/** A square with three round corners, standing on the fourth */
const drop: CSSProperties = {
  width: 20,
  height: 20,
  margin: 5,
  border: '2px solid white',
  borderRadius: '50% 50% 0',
  backgroundImage: 'radial-gradient(circle, white 3.5px, transparent 4px)',
  transform: 'rotate(45deg)',
};

const bubble: CSSProperties = {
  position: 'absolute',
  top: '50%',
  width: 'max-content',
  maxWidth: 140,
  overflowWrap: 'anywhere',
  marginInline: 4,
  padding: '6px 10px',
  borderRadius: 8,
  backgroundColor: 'white',
  boxShadow: '0 2px 8px rgba(0, 0, 0, 0.25)',
  font: '13px/17px system-ui, sans-serif',
  color: '#333333',
  transform: 'translateY(-50%)',
};

const line: CSSProperties = {
  position: 'absolute',
  overflow: 'visible',
  fill: 'none',
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
  pointerEvents: 'none',
};
