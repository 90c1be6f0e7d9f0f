import { storage } from '@/platform/storage';
import { randomUuid } from '@/platform/uuid';
import { DebugLogStore } from './debugLogStore';
import { redactObject } from './redact';
import { pushRemote } from './remoteEvents';
import { safeFailureText } from './scrub';

/** The names under which screens and wizard steps log how long they were shown. */
export const VIEW = {
  addClient: 'add_client',
  clientsEmpty: 'clients.empty',
  clientDetails: 'client_details',
  seasonals: 'seasonals',
  quickAddClient: 'quickadd.client',
  quickAddService: 'quickadd.service',
  quickAddTime: 'quickadd.time',
  quickAddCrew: 'quickadd.crew',
  invoiceLineItems: 'invoice_wizard.line_items',
  invoiceReview: 'invoice_wizard.review',
  invoiceDelivery: 'invoice_wizard.delivery',
  invoiceProcessing: 'invoice_wizard.processing',
  invoiceDone: 'invoice_wizard.done',
  stripeStep0: 'stripe.step0',
  stripeStep1: 'stripe.step1',
  stripeStep2: 'stripe.step2',
  stripeStep3: 'stripe.step3',
  rainMode: 'rain_mode',
  moveDay: 'move_day',
  moveJobs: 'move_jobs',
  changeFrequency: 'change_frequency',
  assignJobs: 'assign_jobs',
  reorderRun: 'reorder_run',
  settingsProfile: 'settings.profile',
  settingsWork: 'settings.work',
  settingsPayments: 'settings.payments',
  settingsNotifications: 'settings.notifications',
  settingsAccountant: 'settings.accountant',
  settingsTeam: 'settings.team',
  settingsData: 'settings.data',
  teamAddOperator: 'team.add_operator',
} as const;

type Data = Record<string, unknown>;

interface EventRecord {
  type: 'event';
  name: string;
  payload?: Data;
}

interface ErrorRecord {
  type: 'error';
  /** What went wrong: a name, or the failure's message. */
  error: string;
  stack?: string;
  /** What `error` leaves out, such as the failure's message. */
  context?: string;
}

export interface StatusChange {
  status: { key: string; from?: string; to: string };
  cause?: { category: 'system' | 'network' | 'user_action' | 'error'; detail?: string };
  correlationId?: string;
  requestId?: string;
  extra?: Data;
}

type StatusRecord = StatusChange & { type: 'status_updated' };
type LogRecord = EventRecord | ErrorRecord | StatusRecord;

const INSTALL_KEY = 'tavrel_install_id';

/** Writes what happens to the debug log on the device, and sends it to the backend. Never throws. */
class Logger {
  private installId = 'unknown';
  private readonly sessionId = randomUuid();
  private route?: string;
  private readonly viewStarts = new Map<string, number>();

  /** Reads the id of this installation of the app, or makes one. */
  async init(): Promise<void> {
    try {
      let installId = await storage.get(INSTALL_KEY);
      if (!installId) {
        installId = randomUuid();
        await storage.set(INSTALL_KEY, installId);
      }
      this.installId = installId;
    } catch (error) {
      console.error('Logger init failed', error);
    }
  }

  /** The screen to which the records that follow belong. */
  setRoute(route: string): void {
    this.route = route;
  }

  /** "unknown" until `init` has read it. */
  getInstallId(): string {
    return this.installId;
  }

  getSessionId(): string {
    return this.sessionId;
  }

  logEvent(name: string, payload?: Data): void {
    this.append({ type: 'event', name, payload });
  }

  logError(error: string, stack?: string, context?: string): void {
    this.append({ type: 'error', error, stack, context });
  }

  /** Use `StatusTracker` for statuses whose value is needed later. */
  logStatusUpdated(change: StatusChange): void {
    this.append({ type: 'status_updated', ...change });
  }

  /** Call when a screen or wizard step is shown. `name` is usually one of `VIEW`. */
  view(name: string, extra?: Data): void {
    this.viewEnd(name);
    this.viewStarts.set(name, Date.now());
    this.logEvent('screen_view', { name, phase: 'enter', ...extra });
  }

  viewEnd(name: string, extra?: Data): void {
    const start = this.viewStarts.get(name);
    if (start === undefined) return;
    this.viewStarts.delete(name);
    this.logEvent('screen_view', { name, phase: 'exit', dwell_ms: Date.now() - start, ...extra });
  }

  flushOpenViews(): void {
    for (const name of this.viewStarts.keys()) this.viewEnd(name);
  }

  private append(record: LogRecord): void {
    try {
      const safe = redacted(record);
      const now = new Date();
      DebugLogStore.append({
        ...safe,
        ts: now.toISOString(),
        tms: now.getTime(),
        sessionId: this.sessionId,
        installId: this.installId,
        route: this.route,
      });
      pushRemote({
        install_id: this.installId,
        session_id: this.sessionId,
        route: this.route ?? null,
        ...asRemoteEvent(safe),
      });
    } catch {
      // A failure to log must not stop the caller.
    }
  }
}

export const logger = new Logger();

function redacted(record: LogRecord): LogRecord {
  if (record.type === 'event') return { ...record, payload: redactObject(record.payload) };
  if (record.type === 'status_updated') return { ...record, extra: redactObject(record.extra) };
  return record;
}

function asRemoteEvent(record: LogRecord) {
  if (record.type === 'event') {
    return { event_type: 'action', event_name: record.name, payload: record.payload ?? null } as const;
  }
  if (record.type === 'error') {
    return {
      event_type: 'error',
      // Shortened after the cleaning, which wouldn't recognise half a secret.
      event_name: safeFailureText(record.error, 120),
      payload: { message: record.error, context: record.context ?? null },
    } as const;
  }
  const { status, cause, correlationId } = record;
  return {
    event_type: 'status',
    event_name: `${status.key}:${status.to}`,
    payload: {
      from: status.from ?? null,
      to: status.to,
      cause: cause ?? null,
      correlationId: correlationId ?? null,
    },
  } as const;
}
