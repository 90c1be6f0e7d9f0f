import type { RegionSetup, Service } from '../region.ts';

export function restService(_setup: RegionSetup): Service {
  return async () => new Response(null, { status: 501 });
}
