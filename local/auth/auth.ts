import { Hono } from 'hono';
import pg from 'pg';
import type { RegionSetup, Service } from '../region.ts';
import { accountRoutes } from './accounts.ts';
import { adminRoutes } from './admin.ts';
import { AuthError, errorResponse } from './errors.ts';
import { createLimits } from './limits.ts';
import { linkRoutes } from './links.ts';
import { ownUserRoutes } from './ownUser.ts';
import { providerRoutes } from './provider.ts';
import { emailExistsError } from './users.ts';

/** Stands in for the hosted service that signs the region's users in. */
export function authService(setup: RegionSetup): Service {
  const app = new Hono().basePath('/auth/v1');
  const limits = createLimits(setup);

  app.route('/', accountRoutes(setup, limits));
  app.route('/', ownUserRoutes(setup, limits));
  app.route('/', linkRoutes(setup, limits));
  app.route('/', providerRoutes(setup));
  app.route('/admin', adminRoutes(setup));

  app.notFound(() => errorResponse(new AuthError(404, 'not_found', 'Not found')));
  app.onError((error) => errorResponse(refusalOf(error)));
  return async (request) => app.fetch(request);
}

function refusalOf(error: unknown): AuthError {
  if (error instanceof AuthError) return error;
  // The database can't store a value of the request, or the request is nested too deeply.
  const isBadValue = error instanceof pg.DatabaseError && /^(22|54)/.test(error.code ?? '');
  if (isBadValue || error instanceof RangeError) {
    return new AuthError(400, 'validation_failed', 'Invalid value in the request');
  }
  if (error instanceof pg.DatabaseError && error.constraint === 'users_email_key') return emailExistsError();
  console.error(error);
  return new AuthError(500, 'unexpected_failure', 'Unexpected failure, please check server logs');
}
