import { useEffect, useImperativeHandle, useRef, useState } from 'react';
import { NativeModules, StyleSheet } from 'react-native';
import ProviderMap, { Marker, Polyline, PROVIDER_GOOGLE } from 'react-native-maps';
import type { MapLine as Line, MapPin as Pin, MapPins as Pins, MapView as View, Place } from './types';

/** On iOS, the app has to show the map's licences. Android shows them in its settings. */
export const mapLicences = (): string | undefined => NativeModules.AIRGoogleMapManager?.legalNotice;

const coordinateOf = ({ lat, lng }: Place) => ({ latitude: lat, longitude: lng });

export const MapView: View = ({ ref, mapStyle, showsOwnPosition, onReady, ...props }) => {
  const map = useRef<ProviderMap>(null);
  useImperativeHandle(
    ref,
    () => ({
      fit: (places, edgePadding, animated) =>
        map.current?.fitToCoordinates(places.map(coordinateOf), { edgePadding, animated }),
      moveTo: (region, durationMs) => map.current?.animateToRegion(region, durationMs),
    }),
    [],
  );
  return (
    <ProviderMap
      {...props}
      ref={map}
      provider={PROVIDER_GOOGLE}
      customMapStyle={mapStyle}
      showsUserLocation={showsOwnPosition}
      toolbarEnabled={false}
      moveOnMarkerPress={false}
      onMapReady={onReady}
      style={StyleSheet.absoluteFill}
    />
  );
};

const ANCHORS = { bottom: { x: 0.5, y: 1 }, centre: { x: 0.5, y: 0.5 } };

/**
 * A new pin is drawn again at each frame for this long, until its layout and fonts are there. Doing it for longer would
 * drain the battery.
 */
const SETTLING_MS = 1000;

export const MapPin: Pin = ({ at, label, anchor = 'bottom', color, ...props }) => {
  const [isSettling, setIsSettling] = useState(!!props.children);
  useEffect(() => {
    if (!isSettling) return;
    const timer = setTimeout(() => setIsSettling(false), SETTLING_MS);
    return () => clearTimeout(timer);
  }, [isSettling]);
  return (
    <Marker
      {...props}
      coordinate={coordinateOf(at)}
      accessibilityLabel={label}
      anchor={ANCHORS[anchor]}
      pinColor={color}
      tracksViewChanges={isSettling}
      stopPropagation
    />
  );
};

export const MapPins: Pins = ({ spots, renderPin }) => spots.map((spot) => renderPin(spot));

export const MapLine: Line = ({ points, color, width, zIndex }) => (
  <Polyline coordinates={points.map(coordinateOf)} strokeColor={color} strokeWidth={width} zIndex={zIndex} />
);
