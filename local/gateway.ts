import type { RegionSetup, Service } from './region.ts';

/** Browsers open these from a mail or a button, without the app's key. */
const OPENED_BY_LINK = ['/auth/v1/verify', '/auth/v1/authorize', '/auth/v1/callback'];

/** Room for a filter that lists some 200 ids. */
const LONGEST_URL = 8192;

/** Rejects what the gateway of a hosted project rejects: requests without an API key, and too long URLs. */
export function behindGateway({ keys }: RegionSetup, service: Service): Service {
  const apiKeys = [keys.anonKey, keys.serviceRoleKey];

  return async (request) => {
    if (request.url.length > LONGEST_URL) return new Response('URI too long\n', { status: 414 });
    const isLook = ['GET', 'HEAD'].includes(request.method);
    const isLink = isLook && OPENED_BY_LINK.includes(new URL(request.url).pathname);
    if (isLink || apiKeys.includes(request.headers.get('apikey') ?? '')) return service(request);
    const hint = 'Double check your Supabase `anon` or `service_role` API key.';
    return Response.json({ message: 'Invalid API key', hint }, { status: 401 });
  };
}
