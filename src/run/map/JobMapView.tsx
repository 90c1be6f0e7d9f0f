/*
 * Draws a day's stops on a map, with the drive between them, the weather over it and a line of
 * text below. `LiveMap` takes the itinerary, roads and mood from `useRunMap`, turns them into
 * legs, and gives the points of home, stops and legs to `useRunCamera`. Pins and lines wait until
 * `useMapReady` says the map can be drawn on. A drive is worked out only for a single numbered run
 * whose stops all have a place.
 */
import { Fragment, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Colors, Radius, Shadows, Spacing } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { MapLine, MapView } from '@/platform/map';
import type { MapRegion } from '@/platform/map/types';
import type { WeatherPlace } from '@/scheduling/weather/forecast';
import { ATMOSPHERE_COLORS, MapWeatherAtmosphere } from './atmosphere';
import {
  type DrawnLeg,
  drawnLegs,
  type OperatorColors,
  pointsToFrame,
  type StopPin,
  stopPins,
} from './drawing';
import { type MapPoint, validMapPoint } from '@/scheduling/mapPoint';
import { type MapMarker, ROUTE_BLUE, ROUTE_RED } from './itinerary';
import { businessCountryRegion, mapStyleOn } from './mapStyle';
import { DriveLegend, NoDrive } from './ui/DriveFooter';
import { HomeMarker, StopMarker } from './ui/Pins';
import { useMapReady } from './useMapReady';
import { useRunCamera } from './useRunCamera';
import { useRunMap } from './useRunMap';

export interface JobMapProps {
  /** Open stops in run order, then the finished ones */
  markers: readonly MapMarker[];
  /**
   * A point that fails `validMapPoint` is treated as no home at all.
   */
  homeCoords?: MapPoint | null;
  /** Includes the lines of text under the map */
  height?: number;
  /** False where several runs are shown at once. */
  numbered?: boolean;
  /**
   * Its mere presence, even as an empty object, means that this is not one run, so no drive is
   * asked for.
   */
  operatorColors?: OperatorColors;
  /** Some stops have no place, so a line would mislead. */
  routeIncomplete?: boolean;
  /** The day whose weather colours the map */
  selectedDate?: string;
  weather?: WeatherPlace | null;
  /** Whether its screen is the one in front. */
  active?: boolean;
  /** For builds that must do without a map. */
  debugDisabled?: boolean;
}

/** A day's stops, and the drive from home through those still to do and back. */
export function JobMapView({ debugDisabled, height = 150, ...props }: JobMapProps) {
  // `LiveMap` is not mounted at all when disabled, so none of its hooks run and no roads or
  // weather are loaded.
  return (
    <View style={[styles.block, debugDisabled && styles.placeholder, { height }]}>
      {debugDisabled ? (
        <Icon name="map-outline" size={32} color={Colors.textMuted} />
      ) : (
        <LiveMap {...props} height={height} />
      )}
    </View>
  );
}

function LiveMap(props: JobMapProps & { height: number }) {
  const { markers, height, numbered = true, operatorColors, routeIncomplete = false } = props;
  const { selectedDate = '', weather, active = true } = props;
  useLanguage();
  const home = validMapPoint(props.homeCoords) ? props.homeCoords : null;
  const isOneRun = numbered && !operatorColors;
  // The third argument decides whether there is a drive to work out, and `active` holds back road
  // requests while the screen is out of sight.
  const run = useRunMap(markers, home, isOneRun && !routeIncomplete, active, selectedDate, weather);
  const legs = drawnLegs(run.itinerary, run.route);
  // Part of each line's key. With locks of false, true, false it is '010'; a change in one of them
  // makes all the lines anew instead of recolouring them in place.
  const locks = run.itinerary?.lockedLegs.map(Number).join('');

  // `isReady` also turns true when the map has kept silent too long. If it reports after that,
  // `cameLate` changes the key around the pins, so that they are made again on the map that has
  // now come.
  const { isReady, cameLate, onReady } = useMapReady();
  const { cameraRef, fit } = useRunCamera(pointsToFrame(home, markers, legs), {
    isReady,
    cameLate,
    animate: run.animate,
  });
  // Kept from the first render: a home that arrives later does not change it, and `fit` moves the
  // camera instead.
  const [initialRegion] = useState(() => (home ? regionAround(home) : businessCountryRegion()));
  // Keeps one style object until the mood changes, so that other renders do not hand the map a new
  // style.
  const mapStyle = useMemo(() => mapStyleOn(ATMOSPHERE_COLORS[run.atmosphere].land), [run.atmosphere]);

  // The text below has three cases. With legs there is a legend; without them a single run with
  // open stops says why there is no drive; several runs, or a run that is finished, get nothing.
  // The veil over an empty day lets touches through to the map.
  return (
    <>
      <View style={styles.map}>
        <MapView
          ref={cameraRef}
          initialRegion={initialRegion}
          mapStyle={mapStyle}
          showsOwnPosition
          onReady={onReady}
        >
          {isReady && legs.map((leg) => <Leg key={`${locks}:${leg.index}`} {...leg} />)}
          {isReady && (
            <Fragment key={String(cameLate)}>
              {stopPins(markers, numbered, operatorColors).map((pin) => (
                <StopMarker key={lookOf(pin)} {...pin} />
              ))}
              {home && <HomeMarker at={home} />}
            </Fragment>
          )}
        </MapView>
        <MapWeatherAtmosphere kind={run.atmosphere} animate={run.animate && isReady} height={height} />
        {isReady && !markers.length && (
          <View style={styles.veil}>
            <Text style={styles.noJobs}>
              {t(routeIncomplete ? 'runMap.missingStops' : 'jobCard.noJobsOnThisDay')}
            </Text>
          </View>
        )}
        <IconButton
          icon="scan-outline"
          color={Colors.textPrimary}
          label={t('runMap.fit')}
          onPress={fit}
          style={styles.fit}
        />
      </View>
      {legs.length > 0 ? (
        <DriveLegend hasLocks={legs.some((leg) => leg.isLocked)} />
      ) : (
        isOneRun &&
        markers.some((marker) => !marker.done) && (
          <NoDrive run={run} routeIncomplete={routeIncomplete} hasHome={!!home} />
        )
      )}
    </>
  );
}

/**
 * A tenth of a degree of latitude is about 11 km, so the map opens on the surroundings of home
 * until the camera frames the run.
 */
const regionAround = ({ lat, lng }: MapPoint): MapRegion => ({
  latitude: lat,
  longitude: lng,
  latitudeDelta: 0.1,
  longitudeDelta: 0.1,
});

/** A pin is made anew when this changes. */
const lookOf = ({ marker, number, color, lockTime }: StopPin) =>
  [marker.id, marker.done ? 'done' : number, color, lockTime].join(':');

/**
 * The white line is 8 wide under a coloured one of 4, which leaves an edge of 2 on each side. A
 * locked leg takes levels 3 and 4 against 1 and 2, so where roads overlap, its white edge also
 * covers the blue. Fewer than two points make no line.
 */
const Leg = ({ points, isLocked }: DrawnLeg) =>
  points.length >= 2 && (
    <>
      <MapLine points={points} color={Colors.white} width={8} zIndex={isLocked ? 3 : 1} />
      <MapLine
        points={points}
        color={isLocked ? ROUTE_RED : ROUTE_BLUE}
        width={4}
        zIndex={isLocked ? 4 : 2}
      />
    </>
  );

// The map is light in every theme.
const styles = StyleSheet.create({
  block: {
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: Colors.border,
    borderRadius: Radius.md,
    backgroundColor: Colors.white,
  },
  placeholder: { alignItems: 'center', justifyContent: 'center', backgroundColor: Colors.bgSecondary },
  map: { flex: 1 },
  veil: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255, 255, 255, 0.56)',
    pointerEvents: 'none',
  },
  noJobs: {
    ...boldText(16),
    marginHorizontal: Spacing.md,
    paddingHorizontal: Spacing.md,
    paddingVertical: 10,
    overflow: 'hidden',
    borderRadius: 20,
    backgroundColor: Colors.white,
    textAlign: 'center',
    color: Colors.textPrimary,
  },
  fit: {
    position: 'absolute',
    right: Spacing.sm,
    bottom: Spacing.sm,
    borderRadius: 24,
    backgroundColor: Colors.white,
    ...Shadows.raised,
  },
});
