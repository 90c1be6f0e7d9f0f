import type { Region, RegionSetup, Service } from './region.ts';

export function resolverService(_regions: Record<Region, RegionSetup>): Service {
  return async () => new Response(null, { status: 501 });
}
