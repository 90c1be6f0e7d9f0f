import type { ReactNode, Ref } from 'react';

/** In degrees */
export interface Place {
  lat: number;
  lng: number;
}

/** A centre and the spans around it, in degrees */
export interface MapRegion {
  latitude: number;
  longitude: number;
  latitudeDelta: number;
  longitudeDelta: number;
}

export type Insets = Record<'top' | 'right' | 'bottom' | 'left', number>;

/** In the provider's format. Later rules override earlier ones. */
export interface MapStyleRule {
  featureType?: string;
  elementType?: string;
  stylers: { color?: string; visibility?: 'off' | 'simplified' }[];
}

export interface MapCamera {
  /** Shows all of them, no nearer to the edges than the insets. */
  fit(places: readonly Place[], insets: Insets, isAnimated: boolean): void;
  moveTo(region: MapRegion, durationMs: number): void;
}

export interface MapViewProps {
  ref?: Ref<MapCamera>;
  /** What it shows when it is made; later values move nothing. */
  initialRegion: MapRegion;
  mapStyle: MapStyleRule[];
  /** A browser's map never does. */
  showsOwnPosition?: boolean;
  /** Pins, lines and the camera work from now on. On a phone it may come late, or never. */
  onReady: () => void;
  /** A tap beside the pins. Some phones also report the tap on a pin. */
  onPress?: () => void;
  /** Pins and lines */
  children?: ReactNode;
}

export interface MapPinProps {
  at: Place;
  /** For screen readers */
  label: string;
  /** Shown in a bubble after a tap */
  title?: string;
  description?: string;
  /** Which point of its drawing lies on the place. */
  anchor?: 'bottom' | 'centre';
  zIndex?: number;
  opacity?: number;
  onPress?: () => void;
  /** Its drawing. A phone makes a picture of it once: another look needs another `key`. */
  children?: ReactNode;
  /** Of the map's own pin, which stands in for a missing drawing and is cheap enough for thousands. */
  color?: string;
}

interface MapPinsProps<Spot extends Place> {
  spots: readonly Spot[];
  /** Of those that cover each other, a browser draws only the highest. */
  zIndexOf: (spot: Spot) => number;
  /** The spot's `MapPin`, with a key. */
  renderPin: (spot: Spot) => ReactNode;
}

export interface MapLineProps {
  points: readonly Place[];
  color: string;
  width: number;
  /** Among the lines: pins lie above them all. */
  zIndex: number;
}

/** Fills its parent. */
export type MapView = (props: MapViewProps) => ReactNode;
export type MapPin = (props: MapPinProps) => ReactNode;
/** For pins that may come in thousands. */
export type MapPins = <Spot extends Place>(props: MapPinsProps<Spot>) => ReactNode;
export type MapLine = (props: MapLineProps) => ReactNode;
