import type { RegionSetup, Service } from './region.ts';

export function functionService(_setup: RegionSetup): Service {
  return async () => new Response(null, { status: 501 });
}
