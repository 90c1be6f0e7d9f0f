import { AsyncLocalStorage } from 'node:async_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { hostOf, PLACES, type Place } from './addresses.ts';
import type { Service } from './region.ts';

/** A service raises this to end the connection without an answer. */
export class ConnectionCut extends Error {}

/** Which requests are meant. A missing field fits any request. */
export interface Match {
  method?: string;
  /** The region that is called, or the outside services. */
  at?: Place;
  /** The whole path, such as "/rest/v1/jobs", or a pattern. */
  path?: string | RegExp;
  /** A part of the body. */
  body?: string;
}

/**
 * - `cut`: the connection ends and the request is never served.
 * - `lost-answer`: the request is served, then the connection ends without an answer.
 * - `stall`: the request waits before it is served.
 * - `late-answer`: the request is served at once, and its answer waits.
 * - a status: this is the answer, and the request is never served.
 */
export type Fault =
  | 'cut'
  | 'lost-answer'
  | 'stall'
  | 'late-answer'
  | { status: number; body?: unknown; headers?: Record<string, string> };

interface FaultOptions {
  /** Which matching request is the first to fail, counted from 1. */
  nth?: number;
  /** How many requests fail; `Infinity` for all until the release. */
  times?: number;
  /** How long `stall` and `late-answer` wait. Without it they wait for the release, or until the client gives up. */
  ms?: number;
}

interface SeenRequest {
  method: string;
  at?: Place;
  path: string;
  /** With its question mark; empty without a query. */
  query: string;
  /** The answer's status. Missing while the client waits, and if it got no answer. */
  status?: number;
}

export interface Faults {
  /** Plans a fault. `release` ends it, and lets held requests go on. */
  next(match: Match, fault: Fault, options?: FaultOptions): { release(): void };
  /** The requests that came, oldest first. */
  requests(match?: Omit<Match, 'body'>): SeenRequest[];
  /** Drops all planned faults, cuts the requests that are still held, and empties the list of requests. */
  reset(): void;
  wrap(service: Service): Service;
}

interface Plan extends Required<Omit<FaultOptions, 'ms'>> {
  match: Match;
  fault: Fault;
  ms: number;
  met: number;
  end: AbortController;
}

const LOG = '/functions/v1/log-events';
const KEPT_REQUESTS = 10_000;
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export function createFaults(): Faults {
  const plans = new Set<Plan>();
  const seen: SeenRequest[] = [];
  // Whether a request is sent by the edge function `log-events`. The app can call this function at any moment, so its
  // requests must not use up planned faults.
  const logging = new AsyncLocalStorage<boolean>();

  async function planFor(request: Request, known: SeenRequest): Promise<Plan | undefined> {
    const candidates = () => [...plans].filter((plan) => fits(plan.match, known));
    const body = candidates().some((plan) => plan.match.body) ? await request.clone().text() : '';
    for (const plan of candidates()) {
      if (plan.match.body && !body.includes(plan.match.body)) continue;
      plan.met += 1;
      if (plan.met >= plan.nth && plan.met < plan.nth + plan.times) return plan;
    }
  }

  return {
    next(match, fault, { nth = 1, times = 1, ms = LONGEST_TIMER_MS } = {}) {
      const plan: Plan = { match, fault, nth, times, ms, met: 0, end: new AbortController() };
      plans.add(plan);
      return {
        release() {
          plans.delete(plan);
          plan.end.abort();
        },
      };
    },
    requests: (match = {}) => seen.filter((request) => fits(match, request)),
    reset() {
      for (const plan of plans) plan.end.abort(new ConnectionCut());
      plans.clear();
      seen.length = 0;
    },
    wrap: (service) => async (request) => {
      if (logging.getStore()) return service(request);
      const known = describe(request);
      seen.push(known);
      if (seen.length > KEPT_REQUESTS) seen.shift();
      const plan = await planFor(request, known);
      const serve: Service = (taken) => logging.run(known.path === LOG, () => service(taken));
      const response = await (plan ? failAsPlanned(plan, serve, request) : serve(request));
      known.status = response.status;
      return response;
    },
  };
}

function describe(request: Request): SeenRequest {
  const { host, pathname, search } = new URL(request.url);
  const at = PLACES.find((place) => hostOf(place) === host);
  return { method: request.method, at, path: pathname, query: search };
}

function fits({ method, at, path }: Match, request: SeenRequest): boolean {
  return (
    (!method || method === request.method) &&
    (!at || at === request.at) &&
    (!path || (typeof path === 'string' ? path === request.path : path.test(request.path)))
  );
}

async function failAsPlanned(plan: Plan, service: Service, request: Request): Promise<Response> {
  const { fault } = plan;
  if (typeof fault === 'object') {
    const { status, body, headers } = fault;
    return body === undefined
      ? new Response(null, { status, headers })
      : Response.json(body, { status, headers });
  }
  if (fault === 'cut') throw new ConnectionCut();
  if (fault === 'stall') await hold(plan, request);
  const response = await service(request);
  if (fault === 'late-answer') await hold(plan, request);
  if (fault === 'lost-answer') {
    await response.body?.cancel();
    throw new ConnectionCut();
  }
  return response;
}

async function hold({ ms, end }: Plan, request: Request): Promise<void> {
  const signal = AbortSignal.any([request.signal, end.signal]);
  await sleep(ms, undefined, { signal, ref: false }).catch(() => {});
  if (request.signal.aborted || end.signal.reason instanceof ConnectionCut) throw new ConnectionCut();
}
