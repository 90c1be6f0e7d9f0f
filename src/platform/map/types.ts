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
  fit(places: readonly Place[], insets: Insets, isAnimated: boolean): void;
  moveTo(region: MapRegion, durationMs: number): void;
}

export interface MapViewProps {
  ref?: Ref<MapCamera>;
  /** The region at first. Later values have no effect. */
  initialRegion: MapRegion;
  mapStyle: MapStyleRule[];
  /** Has no effect in browsers. */
  showsOwnPosition?: boolean;
  /** Pins, lines and the camera work from now on. On a phone, this call may come late, or never. */
  onReady: () => void;
  /** A tap outside the pins. Some phones also report taps on pins. */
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
  /** Which point of the pin lies on the place. */
  anchor?: 'bottom' | 'centre';
  zIndex?: number;
  opacity?: number;
  onPress?: () => void;
  /**
   * The pin's content. A phone shows changes of the content only in the pin's first moments. For a later change, give
   * the pin a new `key`.
   */
  children?: ReactNode;
  /** The colour of the map's own pin, which is used without `children`, and is cheap enough for thousands. */
  color?: string;
}

interface MapPinsProps<Spot extends Place> {
  spots: readonly Spot[];
  /** If there are many pins, a browser renders only the highest of those that cover each other. */
  zIndexOf: (spot: Spot) => number;
  /** The spot's `MapPin`, with a key. */
  renderPin: (spot: Spot) => ReactNode;
}

export interface MapLineProps {
  points: readonly Place[];
  color: string;
  width: number;
  /** Counts only among lines: all pins lie above them. */
  zIndex: number;
}

/** Fills its parent. */
export type MapView = (props: MapViewProps) => ReactNode;
export type MapPin = (props: MapPinProps) => ReactNode;
/** For pins that may come in thousands. */
export type MapPins = <Spot extends Place>(props: MapPinsProps<Spot>) => ReactNode;
export type MapLine = (props: MapLineProps) => ReactNode;
