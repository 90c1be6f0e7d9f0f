import { type MapPoint, validMapPoint } from '@/scheduling/mapPoint';
import type { WeatherForecast } from '@/scheduling/weather/answer';
import { chipCode, chipTemp, dayWeather, weatherKind } from '@/scheduling/weather/reading';

/** One visit of the day. */
export interface MapMarker extends MapPoint {
  /** The job's id */
  id: string;
  /** The client's name */
  label: string;
  done?: boolean;
  /** As the job has it, perhaps with seconds */
  fixedStartTime?: string | null;
  operatorId?: string | null;
}

/** The drive of a run. Leg i leads from point i to the next. */
export interface MapItinerary {
  /** Home, the stops that are still to do, and home again */
  points: MapPoint[];
  /** For each leg, whether it starts at a stop with a fixed time */
  lockedLegs: boolean[];
}

export const ROUTE_BLUE = '#2167CE';
/** For fixed times, and the drives after them */
export const ROUTE_RED = '#B63136';

/** The backend finds roads for at most 61 points, with home at both ends. */
const MOST_STOPS = 59;

/** "7:30" of "07:30:00"; null if the text isn't a time. */
export function lockedTime(text?: string | null): string | null {
  const [, hours, minutes] = /^(\d{1,2}):([0-5]\d)(?::\d\d)?$/.exec(text ?? '') ?? [];
  return Number(hours) < 24 ? `${Number(hours)}:${minutes}` : null;
}

/** Null if there is nothing to drive, or the whole drive can't be drawn. */
export function mapItinerary(markers: readonly MapMarker[], home?: MapPoint | null): MapItinerary | null {
  const stops = markers.filter((marker) => !marker.done);
  if (!stops.length || stops.length > MOST_STOPS || !validMapPoint(home) || !stops.every(validMapPoint))
    return null;
  return {
    // Only the coordinates, as they go to the provider of the roads.
    points: [home, ...stops, home].map(({ lat, lng }) => ({ lat, lng })),
    lockedLegs: [false, ...stops.map((stop) => lockedTime(stop.fixedStartTime) !== null)],
  };
}

/** The weather that colours the map. */
export type MapMood = 'neutral' | 'sun' | 'hot' | 'cold' | 'cloud' | 'rain';

const COLD_CELSIUS = 15;
const HOT_CELSIUS = 30;

export function mapAtmosphere(forecast: WeatherForecast | null, date: string): MapMood {
  const code = chipCode(forecast, date);
  if (!forecast || !dayWeather(forecast, date) || code === null) return 'neutral';
  const kind = weatherKind(code);
  const temp = chipTemp(forecast, date);
  const celsius = temp !== null && forecast.units.temp === '°F' ? ((temp - 32) * 5) / 9 : temp;

  if (['rain', 'showers', 'drizzle', 'storm'].includes(kind)) return 'rain';
  if (kind === 'snow' || (celsius !== null && celsius <= COLD_CELSIUS)) return 'cold';
  if (kind === 'cloudy' || kind === 'fog') return 'cloud';
  return celsius !== null && celsius >= HOT_CELSIUS ? 'hot' : 'sun';
}
