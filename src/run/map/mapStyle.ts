import { getRegion } from '@/core/backend/state';
import { getCachedCountry } from '@/core/identity';
import type { MapRegion, MapStyleRule } from '@/platform/map/types';

const rule = (
  featureType: string | null,
  elementType: string | null,
  styler: MapStyleRule['stylers'][number],
): MapStyleRule => ({
  ...(featureType && { featureType }),
  ...(elementType && { elementType }),
  stylers: [styler],
});

export const PLAIN_LAND = '#ECEEF1';

/** Muted, so that pins and lines stand out. The base colour comes first: `mapStyleOn` replaces it. */
export const MAP_STYLE: MapStyleRule[] = [
  rule(null, 'geometry', { color: PLAIN_LAND }),
  rule(null, 'labels.icon', { visibility: 'off' }),
  rule(null, 'labels.text.fill', { color: '#666666' }),
  rule(null, 'labels.text.stroke', { color: '#F9FAFB' }),
  rule('administrative', 'geometry.stroke', { color: '#E0E0E0' }),
  rule('administrative.land_parcel', 'labels', { visibility: 'off' }),
  rule('administrative.neighborhood', 'labels.text.fill', { color: '#999999' }),
  rule('administrative.locality', 'labels.text.fill', { color: '#333333' }),
  rule('poi', null, { visibility: 'off' }),
  rule('poi.park', 'geometry', { visibility: 'simplified' }),
  rule('poi.park', 'geometry.fill', { color: '#D5EDDA' }),
  rule('road', 'geometry.fill', { color: '#FFFFFF' }),
  rule('road', 'geometry.stroke', { color: '#E0E0E0' }),
  rule('road', 'labels.text.fill', { color: '#999999' }),
  rule('road.arterial', 'geometry.fill', { color: '#F5F5F5' }),
  rule('road.highway', 'geometry.fill', { color: '#DAE4F2' }),
  rule('road.highway', 'geometry.stroke', { color: '#BFCFE0' }),
  rule('road.highway', 'labels.text.fill', { color: '#333333' }),
  rule('road.local', 'labels', { visibility: 'simplified' }),
  rule('transit', null, { visibility: 'off' }),
  rule('water', 'geometry.fill', { color: '#C5D9F0' }),
  rule('water', 'labels.text.fill', { color: '#7A9CC6' }),
  rule('landscape.man_made', 'geometry.fill', { color: '#E4E7EB' }),
  rule('landscape.natural', 'geometry.fill', { color: '#E8ECF0' }),
  rule('landscape.natural.terrain', 'geometry.fill', { color: '#DEE3E8' }),
];

/** The style with the land in one colour, and street names that can be read on it. */
export const mapStyleOn = (land: string): MapStyleRule[] => [
  rule(null, 'geometry', { color: land }),
  ...MAP_STYLE.slice(1),
  rule('landscape', 'geometry.fill', { color: land }),
  rule('road', 'labels.text.fill', { color: '#59636F' }),
];

export const COUNTRY_REGION = {
  AU: { latitude: -25.3, longitude: 133.8, latitudeDelta: 40, longitudeDelta: 40 },
  US: { latitude: 39.8, longitude: -98.6, latitudeDelta: 45, longitudeDelta: 55 },
  GB: { latitude: 54.2, longitude: -2.9, latitudeDelta: 11, longitudeDelta: 11 },
} satisfies Record<string, MapRegion>;

/** The region that a map shows while no place is known. */
export function businessCountryRegion(): MapRegion {
  const regions: Partial<Record<string, MapRegion>> = { ...COUNTRY_REGION, UK: COUNTRY_REGION.GB };
  return regions[getCachedCountry() || getRegion()] ?? COUNTRY_REGION.AU;
}
