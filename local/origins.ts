import { Hono } from 'hono';
import { cors } from 'hono/cors';
import type { Service } from './region.ts';

const ALLOWED_HEADERS =
  'authorization apikey content-type x-client-info x-supabase-api-version prefer accept-profile ' +
  'content-profile x-upsert cache-control x-retry-count x-region x-site-session x-site-business';

/**
 * Lets pages of this machine read the answers, as the app's page has another port than its backend. Other web
 * sites in the same browser are refused, also their sandboxed frames, whose origin is "null". Apps on a phone send no
 * origin.
 */
export function allowOwnPages(service: Service): Service {
  const app = new Hono();
  app.use(async (c, next) => {
    const origin = c.req.header('origin');
    if (origin !== undefined && !isOwnPage(origin)) return c.text('This site is not served here.\n', 403);
    return next();
  });
  app.use(
    cors({
      origin: (origin) => origin,
      allowHeaders: ALLOWED_HEADERS.split(' '),
      exposeHeaders: ['content-range', 'x-supabase-api-version'],
      maxAge: 7200,
    }),
  );
  app.all('*', (c) => service(c.req.raw));
  app.onError((error) => {
    throw error;
  });
  return async (request) => app.fetch(request);
}

function isOwnPage(origin: string): boolean {
  const hostname = URL.parse(origin)?.hostname ?? '';
  return hostname === 'localhost' || hostname.endsWith('.localhost');
}
