import { useEffect, useState, useSyncExternalStore } from 'react';
import { useSameValue } from '@/app/ui/useSameValue';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { useReducedMotion } from '@/platform/motion';
import { loadRoadGeometry, type RoadGeometry, routeGeometryKey } from '@/scheduling/roadGeometry';
import type { WeatherForecast } from '@/scheduling/weather/answer';
import { getForecast, type WeatherPlace } from '@/scheduling/weather/forecast';
import type { MapPoint } from '@/scheduling/mapPoint';
import { mapAtmosphere, mapItinerary, type MapMarker } from './itinerary';

/** The drive and the weather of a day's map. Loads nothing while nobody can see the map. */
export function useRunMap(
  markers: readonly MapMarker[],
  home: MapPoint | null | undefined,
  enabled: boolean,
  active: boolean,
  date: string,
  weather?: WeatherPlace | null,
) {
  const isLive = useSyncExternalStore(onAppStateChange, getAppState) === 'active' && active;
  const isMotionReduced = useReducedMotion();
  const itinerary = enabled ? mapItinerary(markers, home) : null;
  const { route, retry } = useRoads(itinerary?.points, isLive);
  const forecast = useForecast(weather, date, isLive);
  return {
    itinerary,
    route,
    loading: !!itinerary && !route,
    retry,
    atmosphere: mapAtmosphere(forecast, date),
    animate: isLive && !isMotionReduced,
  };
}

export type RunMap = ReturnType<typeof useRunMap>;

function useRoads(points: MapPoint[] | undefined, isLive: boolean) {
  const run = useSameValue(points && { key: routeGeometryKey(points), points });
  const [retries, setRetries] = useState(0);
  const [answer, setAnswer] = useState<{ key: string; route: RoadGeometry }>();

  useEffect(() => {
    if (!run || !isLive) return;
    const request = new AbortController();
    void loadRoadGeometry(run.points, retries > 0, request.signal).then((route) => {
      if (!request.signal.aborted) setAnswer({ key: run.key, route });
    });
    return () => request.abort();
  }, [run, isLive, retries]);

  function retry(): void {
    setAnswer(undefined);
    setRetries(retries + 1);
  }

  return { route: answer && answer.key === run?.key ? answer.route : null, retry };
}

function useForecast(place: WeatherPlace | null | undefined, date: string, isLive: boolean) {
  const asked = useSameValue(place && { place, date });
  const [answer, setAnswer] = useState<{ asked: typeof asked; forecast: WeatherForecast | null }>();

  useEffect(() => {
    if (!asked || !isLive) return;
    let isWanted = true;
    void getForecast(asked.place).then((forecast) => isWanted && setAnswer({ asked, forecast }));
    return () => void (isWanted = false);
  }, [asked, isLive]);

  return answer && answer.asked === asked ? answer.forecast : null;
}
