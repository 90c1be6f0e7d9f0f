import { AsyncLocalStorage } from 'node:async_hooks';
import type { Session } from '@supabase/supabase-js';
import type { Region } from '../../local/region.ts';
import type { KeyValueStore } from '@/platform/storage/types';
import type { ReanchorIntent, ReplaySteps } from '@/core/offline/steps';
import type { Fate, Killed } from './steps';

// A phone, or a browser with tabs, whose app can be killed at any write to the device's store.

const load = async () => ({
  ...(await import('@/core/backend/client')),
  ...(await import('@/core/backend/state')),
  ...(await import('@/core/identity')),
  ...(await import('@/core/offline/caches')),
  ...(await import('@/core/offline/queue')),
  ...(await import('@/core/offline/replay')),
  ...(await import('@/core/offline/steps')),
  ...(await import('@/core/offline/writers')),
  ...(await import('@/jobs/writes/tapJournal')),
  ...(await import('@/jobs/writes/writeJob')),
  ...(await import('@/jobs/writes/writeOnline')),
});
export type App = Awaited<ReturnType<typeof load>>;

/** One run of the app, until it is killed. */
class Life {
  isOver = false;
  readonly locks = new Map<string, Promise<unknown>>();
  end = () => {};
  readonly over = new Promise<'killed'>((resolve) => {
    this.end = () => {
      this.isOver = true;
      resolve('killed');
    };
  });
}

/** A killed app waits for this, so its code doesn't go on. */
const never = new Promise<never>(() => {});

const lives = new AsyncLocalStorage<{ device: Device; life: Life }>();
const running = () => lives.getStore()!;

// Each app has modules of its own, except these. They act for the device on which the app runs.

export const storage: KeyValueStore = {
  get: async (key) => (running().life.isOver ? never : (running().device.store.get(key) ?? null)),
  set: (key, text) => running().device.write((store) => store.set(key, text)),
  remove: (...keys) => running().device.write((store) => keys.forEach((key) => store.delete(key))),
  keys: async () => [...running().device.store.keys()],
};

export function exclusively<T>(name: string, task: () => Promise<T>): Promise<T> {
  const { locks } = running().life;
  const run = (locks.get(name) ?? Promise.resolve()).then(task, task);
  locks.set(name, run);
  return run;
}

export const network = {
  read: async () => {
    const isConnected = !running().device.isOffline;
    return { isConnected, isInternetReachable: isConnected };
  },
};

export const showError = (message: string) => void running().device.errors.push(message);

export function logEvent(name: string, data: { actionId?: string } = {}): void {
  if (name === 'sync_action_conflict') running().device.conflicts.push(data.actionId!);
}

/** Sends each app's requests through its device. Returns a function that undoes this. */
export function connectDevices(): () => void {
  const outward = globalThis.fetch;
  globalThis.fetch = (input, init) => {
    // The backend's own requests don't go through the device.
    const send = () => lives.exit(() => outward(input, init));
    return lives.getStore()?.device.fetch(input as string, send) ?? outward(input, init);
  };
  return () => void (globalThis.fetch = outward);
}

let starting: Promise<unknown> = Promise.resolve();

export class Device<More extends object = object> {
  readonly store = new Map<string, string>();
  /** What the app has shown as errors. */
  readonly errors: string[] = [];
  /** The offline changes that its app has given up, as somebody else had changed the same. */
  readonly conflicts: string[] = [];
  isOffline = false;
  /** What happens to the next requests. */
  fates: Fate[] = [];
  /** What happens to requests to an address. It has priority over `fates`. */
  fateOf?: (url: string) => Fate | undefined;
  /** What happens while the next request is on its way. */
  meanwhile?: () => Promise<unknown>;
  /** Requests that the app has given up on, but which are still on their way. */
  readonly late: (() => Promise<unknown>)[] = [];
  /** The series that are to follow a moved visit. */
  readonly reanchors: ReanchorIntent[] = [];
  private readonly steps: ReplaySteps = {
    queueReanchor: async (intent) => void this.reanchors.push(intent),
    drainPendingReanchors: async () => {},
    finishPendingReanchors: async () => [],
    retryPendingPhotos: async () => 0,
    remapQueuedPhotoJobId: async () => {},
    deleteNote: async () => {},
    clientNamesOfCached: async () => [],
    tellIfAutopayPaused: async () => {},
  };
  /** Loads the further modules that a test uses. */
  private readonly loadMore: () => Promise<More>;
  private life = new Life();
  private killedAt?: Killed;
  private tabs: (App & More)[] = [];

  constructor(loadMore: () => Promise<More>) {
    this.loadMore = loadMore;
  }

  /** Opens the app, or a further tab of it; `resetModules` keeps it from sharing what others have in memory. */
  async open(resetModules: () => void): Promise<void> {
    if (this.life.isOver) {
      this.life = new Life();
      this.tabs = [];
    }
    const loading = starting.then(() => {
      resetModules();
      return lives.run({ device: this, life: this.life }, async () => ({
        ...(await load()),
        ...(await this.loadMore()),
      }));
    });
    starting = loading;
    this.tabs.unshift(await loading);
    await this.use(async (app) => {
      app.registerReplaySteps(this.steps);
      await app.initRegionalClient();
      await app.hydrateAuthCache();
    });
  }

  /** Ends the app, in all tabs. */
  close = () => this.life.end();

  /** Runs `task` in the newest tab, or in an older one. `killedAt` may end the app meanwhile. */
  async use<T>(task: (app: App & More) => Promise<T>, killedAt?: Killed, tab = 0): Promise<T | 'killed'> {
    const { life, tabs } = this;
    this.killedAt = killedAt && { ...killedAt };
    try {
      return await Promise.race([
        lives.run({ device: this, life }, () => task(tabs[tab % tabs.length]!)),
        life.over,
      ]);
    } finally {
      this.killedAt = undefined;
    }
  }

  /** Signs in each tab, as the app's root does. */
  async signIn(session: Session, businessId: string, region: Region = 'AU'): Promise<void> {
    for (const tab of this.tabs.keys()) {
      await this.use(
        async (app) => {
          await app.claimDataCachesFor(session.user.id, app.getCachedUserId());
          app.setCachedUserId(session.user.id);
          app.setCachedBusinessId(businessId);
          await app.adoptRegionalSession(app.bundledConfig(region), session);
        },
        undefined,
        tab,
      );
    }
  }

  async signOut(): Promise<void> {
    for (const tab of this.tabs.keys()) {
      await this.use(
        async (app) => {
          await app.getClient().auth.signOut({ scope: 'local' });
          app.clearAllAuthCaches();
          await app.clearDataCaches();
        },
        undefined,
        tab,
      );
    }
  }

  /** Sends the `late` requests. The app no longer waits for their answers. */
  async deliverLate(): Promise<void> {
    for (const send of this.late.splice(0)) await send().catch(() => {});
  }

  async write(change: (store: Map<string, string>) => void): Promise<void> {
    const { life } = running();
    if (life.isOver) return never;
    const isLast = this.killedAt && (this.killedAt.atWrite -= 1) === 0;
    if (!isLast || this.killedAt?.isStored) change(this.store);
    if (!isLast) return;
    life.end();
    return never;
  }

  async fetch(url: string, send: () => Promise<Response>): Promise<Response> {
    const { life } = running();
    if (url.includes('/auth/v1/logout')) return new Response(null, { status: 204 });
    const fate = this.isOffline ? 'cut' : (this.fateOf?.(url) ?? this.fates.shift());
    if (life.isOver) return never;
    if (fate === 'refused') return Response.json({ message: 'Overloaded' }, { status: 503 });
    if (fate === 'late') this.late.push(send);
    if (fate === 'cut' || fate === 'late') throw new TypeError('fetch failed');
    if (fate === 'after late ones') await this.deliverLate();
    const { meanwhile } = this;
    this.meanwhile = undefined;
    await meanwhile?.();
    if (fate === 'stalled') throw new TypeError('fetch failed');
    const response = await send();
    if (fate === 'served twice') await send();
    if (fate === 'killed') life.end();
    if (life.isOver) return never;
    if (fate === 'answer lost') throw new TypeError('fetch failed');
    return response;
  }
}
