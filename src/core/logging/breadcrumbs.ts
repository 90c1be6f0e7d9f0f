import { logger } from './logger';
import { redactObject } from './redact';
import { type NewRemoteEvent, pushRemote } from './remoteEvents';

const KEPT = 100;
const SAME_ROUTE_MS = 5000;

export interface Breadcrumb {
  /** In milliseconds since 1970. */
  ts: number;
  /** "network", "navigation", "lifecycle" or "action". */
  cat: string;
  msg: string;
  meta?: Record<string, unknown>;
}

const trail: Breadcrumb[] = [];
const toldRoutes = new Map<string, number>();

/** Notes a step for a debug report, and sends it to the backend unless it is routine. Never throws. */
export function breadcrumb(cat: string, msg: string, meta?: Record<string, unknown>): void {
  try {
    const step = { ts: Date.now(), cat, msg, meta: redactObject(meta) };
    trail.push(step);
    if (trail.length > KEPT) trail.shift();
    const event = asRemoteEvent(step);
    if (!event) return;
    pushRemote({
      install_id: logger.getInstallId(),
      session_id: logger.getSessionId(),
      event_name: msg,
      ...event,
    });
  } catch {
    // A failure to log must not stop the caller.
  }
}

/** The last steps, oldest first. */
export const getBreadcrumbs = (): Breadcrumb[] => [...trail];

type Mirrored = Pick<NewRemoteEvent, 'event_type' | 'payload'>;

/** Null for a request that went well, and for a screen that is shown again within seconds. */
function asRemoteEvent({ ts, cat, msg, meta }: Breadcrumb): Mirrored | null {
  const payload = meta ?? null;
  if (cat === 'network') {
    const hasFailed = msg.endsWith(' FAIL');
    const status = typeof meta?.status === 'number' ? meta.status : undefined;
    if (!hasFailed && status && status >= 200 && status < 300) return null;
    const isOddAnswer = !hasFailed && status !== undefined && status < 400;
    const classification = isOddAnswer ? 'protocol_non_2xx' : 'request_failure';
    return { event_type: 'api_fail', payload: { ...meta, classification } };
  }
  if (cat === 'navigation') {
    if (ts - (toldRoutes.get(msg) ?? -Infinity) < SAME_ROUTE_MS) return null;
    toldRoutes.set(msg, ts);
    return { event_type: 'nav', payload };
  }
  return { event_type: cat === 'lifecycle' ? 'lifecycle' : 'action', payload };
}
