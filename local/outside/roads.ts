import type { Service } from '../region.ts';

const METRES_A_DEGREE = 111_195;
const METRES_A_SECOND = 11;
const CORNERS = 6;

/** Here all streets lead north or east, so that roads look unlike straight lines. */
export const roadService: Service = async (request) => {
  const { pathname, searchParams } = new URL(request.url);
  if (pathname !== '/roads/v1/routing') return refuse(404, 'Not Found');
  const ends = (searchParams.get('waypoints') ?? '').split('|').map((end) => end.split(',').map(Number));
  const areSound = ends.every(([lat, lng]) => Math.abs(lat!) <= 90 && Math.abs(lng!) <= 180);
  if (ends.length !== 2 || !areSound) return refuse(400, '"waypoints" must be "lat,lon|lat,lon"');
  if (searchParams.get('mode') !== 'drive') return refuse(400, '"mode" must be "drive"');

  const [[lat, lng], [toLat, toLng]] = ends as [[number, number], [number, number]];
  const [north, east] = [toLat - lat, toLng - lng];
  const line = Array.from({ length: 2 * CORNERS + 1 }, (_, corner) => [
    rounded(lng + (east * Math.ceil(corner / 2)) / CORNERS),
    rounded(lat + (north * Math.floor(corner / 2)) / CORNERS),
  ]);
  const narrowing = Math.cos((lat * Math.PI) / 180);
  const distance = Math.round(METRES_A_DEGREE * (Math.abs(north) + Math.abs(east) * narrowing));
  return Response.json({
    type: 'FeatureCollection',
    features: [
      {
        type: 'Feature',
        properties: { mode: 'drive', units: 'metric', distance, time: distance / METRES_A_SECOND },
        geometry: { type: 'MultiLineString', coordinates: [line] },
      },
    ],
  });
};

const rounded = (degrees: number) => Number(degrees.toFixed(6));

const refuse = (statusCode: number, message: string) =>
  Response.json({ statusCode, message }, { status: statusCode });
