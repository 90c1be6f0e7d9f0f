import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { RegionSetup } from '../../local/region.ts';
import type { CachedJob } from '@/core/offline/caches';
import type { QueuedAction } from '@/core/offline/queue';
import type { JobChange } from '@/jobs/writes/types';
import { DAY, NEXT_WEEK, openBusiness, versionsOf } from './business';
import { check, type Deed, type Visit } from './check';
import { type App, Device } from './device';
import type { Change, Killed, Step } from './steps';

/** The changes that the app offers to crew. */
const CREW_CHANGES: Change['change'][] = ['note', 'done', 'start', 'stop'];

const HELD: Partial<QueuedAction> = {
  userId: 'somebody who left',
  status: 'queued',
  entityId: '',
  payload: {},
};

/** Plays a history, lets all members sync at last, and compares what they did with what came of it. */
export async function play(steps: Step[], region: RegionSetup, resetModules: () => void): Promise<void> {
  const { db } = region;
  const business = await openBusiness(region);
  const device = new Device(async () => ({}));
  const visits: Visit[] = [{ id: business.single }, { id: business.weekly }];
  const deeds: Deed[] = [];
  const shifts: { id: string; member: string; clockOut?: true }[] = [];
  let member = 0;
  let count = 0;

  const memberId = () => business.sessions[member]!.user.id;
  const isCrew = () => memberId() === business.crew;

  async function signIn() {
    await device.signIn(business.sessions[member]!, business.id);
    await device.use(async (app) => {
      await app.queueInterruptedTaps();
      // It may have started a replay.
      await pause(0);
      await app.whenReplayIdle();
    });
  }

  async function open() {
    calm();
    await device.open(resetModules);
    await signIn();
  }

  async function load() {
    // The phone knows only what its screens have loaded: no visits of the next week, and for crew only their own.
    const { rows } = await db.query<{ row: CachedJob }>(
      `select row_to_json(j) as row from jobs j
       where user_id = $1 and not archived and scheduled_date <> '${NEXT_WEEK}' and (not $2 or assigned_to = $3)
       order by created_at`,
      [business.id, isCrew(), business.crew],
    );
    await device.use((app) => app.mergeServerJobs(rows.map(({ row }) => row)));
  }

  /** What a member does in the app. It counts once the app has said that it is saved. */
  async function act(
    deed: Pick<Deed, 'name' | 'subject' | 'fields'> & Partial<Deed>,
    killed: Killed | undefined,
    task: (app: App) => Promise<unknown>,
  ): Promise<boolean> {
    const made: Deed = { ...deed, member: memberId(), toldBefore: device.errors.length, isSaved: false };
    deeds.push(made);
    const outcome = await device.use(
      (app) =>
        task(app).catch((failure: Error) => {
          // The screens show both errors.
          const isTold = /offlineSaveFailed|crew_job_change_not_allowed/.test(failure.message);
          if (!isTold) throw failure;
          return 'refused';
        }),
      killed,
    );
    made.isSaved = outcome !== 'killed' && outcome !== 'refused';
    if (outcome === 'killed') await open();
    return made.isSaved;
  }

  const shownVisits = async () => {
    const shown = await device.use((app) => app.getCachedJobs());
    return shown === 'killed' ? [] : shown;
  };
  const isVisit = (visit: Visit) => (job: CachedJob) =>
    job.id === visit.id || (!!visit.follows && job.recurrence_source_id === visit.follows);

  async function change({ change: name, visit: place, isFar, online }: Change, killed?: Killed) {
    const visit = visits[place % visits.length]!;
    const job = (await shownVisits()).find(isVisit(visit));
    if (!job || (isCrew() && !CREW_CHANGES.includes(name))) return;
    if (isFar && !job._dirty) {
      await device.use((app) => app.changeCachedJobs((jobs) => jobs.filter(({ id }) => id !== job.id)));
    }
    count += 1;
    const isOpen = job.status === 'pending' || job.status === 'pending_sync';
    const time = new Date(Date.UTC(2030, 0, 1, 0, count)).toISOString();
    const newDate = new Date(Date.UTC(2030, 1, count)).toISOString().slice(0, 10);
    const originalDate = job.scheduled_date!;
    const guard = {
      startedAt: job.started_at ?? null,
      running: name === 'stop',
      scheduledDate: originalDate,
      lead: job.assigned_to ?? null,
    };

    const patches: Record<Change['change'], JobChange['patch'] | false> = {
      note: { notes: `note ${count}` },
      price: { price: 100 + count },
      done: isOpen && { status: 'completed', completed_at: time },
      start: isOpen && !job.started_at && { started_at: time },
      stop: isOpen && !!job.started_at && !job.completed_at && { completed_at: time },
      move: isOpen && { scheduled_date: newDate },
      'move all following': isOpen && { scheduled_date: newDate },
      delete: { archived: true },
    };
    const patch = patches[name];
    if (!patch) return;
    const { status: _status, ...fields } = patch;
    const isMove = 'scheduled_date' in patch;
    const isTimerStep = name === 'start' || name === 'stop';
    const isSentAtOnce = !!online && name !== 'delete';
    const version = job.updated_at;
    const [day, { lead }] = [originalDate, guard];
    const deed = { name, subject: visit, fields, version, day, lead, isTimerStep, isSentAtOnce };
    const jobChange: JobChange = {
      id: job.id,
      patch,
      known: job.updated_at,
      reanchor:
        name === 'move all following'
          ? {
              businessId: business.id,
              jobId: job.id,
              clientId: business.client,
              serviceType: 'Mowing',
              price: 60,
              durationMinutes: 45,
              frequency: 'Weekly',
              originalDate,
              newDate,
              inheritTemplate: true,
            }
          : undefined,
      moveGuard: isMove ? { originalDate, paymentStatus: 'unpaid', invoiceId: null } : undefined,
      timerGuard: isTimerStep ? guard : undefined,
    };
    let following: Promise<unknown> | undefined;
    const meanwhile = isSentAtOnce && online.meanwhile;
    // If a note that is never queued arrived late, it would undo the member's next one.
    const isLateRuledOut = name === 'note' && online?.orNotAtAll;
    if (isSentAtOnce) device.fates = online.fates.filter((fate) => fate !== 'late' || !isLateRuledOut);
    if (meanwhile === 'other member') device.meanwhile = swapMembers;
    // Not if the app is killed, as then both changes would start it again.
    else if (meanwhile && !killed) {
      device.meanwhile = async () => {
        // The second change waits for this write, so this write can't wait for it.
        following = change({ change: meanwhile, visit: place, online: { fates: [] } });
        await pause(10);
      };
    }
    const isSaved = await act(deed, killed, async (app) => {
      if (name === 'delete') return app.deleteJobOffline(job.id);
      if (isSentAtOnce)
        return writeAtOnce(app, jobChange, name === 'note' && online.orNotAtAll).finally(calm);
      const { id, known, reanchor, moveGuard, timerGuard } = jobChange;
      return app.updateJobOffline(id, patch, known, reanchor, moveGuard, timerGuard);
    });
    await following;
    // The phone no longer knows that it wrote the new version itself.
    if (isSentAtOnce && !isSaved) await load();
  }

  /** The next requests are served, and nothing happens meanwhile. */
  function calm() {
    device.fates = [];
    device.meanwhile = undefined;
  }

  /** As the screens do it. */
  async function writeAtOnce(app: App, change: JobChange, orNotAtAll?: boolean) {
    if (orNotAtAll) {
      const rows = await app.updateJobsOnline([change.id], change.patch, (update) => update).catch(() => []);
      return rows.length ? 'sent' : 'refused';
    }
    const written = await app.writeJob(change);
    if (written === 'refused') device.errors.push('phase3.bookingChanged');
    if (written === 'sent' && change.reanchor) device.reanchors.push(change.reanchor);
    return written === 'refused' ? 'told' : written;
  }

  async function add(what: Extract<Step, { add: string }>['add'], killed?: Killed) {
    if (isCrew() && !what.startsWith('clock')) return;
    count += 1;
    const id = randomUUID();
    const subject = { id };
    const booking = {
      id,
      client_id: business.client,
      service_type: 'Mowing',
      price: 60,
      scheduled_date: DAY,
    };
    if (what === 'visit') {
      const fields = { description: `booking ${count}` };
      // If two members book the same work, they mean one visit, and the app keeps one.
      const service_type = `Mowing ${member}`;
      visits.push(subject);
      await act({ name: 'booking', subject, fields }, killed, (app) =>
        app.createJobOffline({ ...booking, service_type, ...fields }),
      );
    }
    // After the weekly visit is done the phone books the next one, which the server has booked already.
    if (what === 'next visit' && !visits.some(({ follows }) => follows)) {
      const next = { id, follows: business.weekly };
      const last = (await shownVisits()).find((job) => job.id === next.follows);
      if (!last) return;
      visits.push(next);
      await act({ name: 'next visit', subject: next, fields: {} }, killed, (app) =>
        app.createJobOffline({
          ...booking,
          scheduled_date: NEXT_WEEK,
          frequency: 'Weekly',
          end_after_visits: 2,
          visit_number: 2,
          assigned_to: last.assigned_to,
          recurrence_source_id: next.follows,
        }),
      );
    }
    if (what === 'client') {
      const fields = { name: `client ${count}` };
      const client = { id: '' };
      await act({ name: 'new client', subject: client, fields }, killed, async (app) => {
        client.id = (await app.createClientOffline(fields)).id;
      });
    }
    if (what === 'client phone') {
      const fields = { phone: `0400 ${count}` };
      await act({ name: what, subject: { id: business.client }, fields }, killed, (app) =>
        app.updateClientOffline(business.client, fields),
      );
    }
    const shift = shifts.find((other) => other.member === memberId());
    if (what === 'clock in' && !shift) {
      const entry = { id, business_id: business.id, user_id: memberId(), scheduled_date: DAY };
      const isSaved = await act({ name: what, subject, fields: {} }, killed, (app) =>
        app.clockInOffline({ ...entry, clock_in: `${DAY}T07:00:00Z`, source: 'crew' }),
      );
      if (isSaved) shifts.push({ id, member: memberId() });
    }
    if (what === 'clock out' && shift && !shift.clockOut) {
      const isSaved = await act({ name: what, subject, fields: {} }, killed, (app) =>
        app.clockOutOffline(shift.id, `${DAY}T15:00:00Z`, DAY),
      );
      if (isSaved) shift.clockOut = true;
    }
  }

  async function changeElsewhere({ elsewhere: name, visit: place }: Extract<Step, { elsewhere: string }>) {
    count += 1;
    const time = new Date(Date.UTC(2030, 0, 1, 0, count)).toISOString();
    const newDate = new Date(Date.UTC(2031, 0, count)).toISOString().slice(0, 10);
    const [table, id, what] = {
      note: ['jobs', visits[place % visits.length]!.id, `notes = 'elsewhere ${count}'`],
      price: ['jobs', visits[place % visits.length]!.id, `price = ${100 + count}`],
      done: ['jobs', visits[place % visits.length]!.id, `status = 'completed', completed_at = '${time}'`],
      start: ['jobs', visits[place % visits.length]!.id, `started_at = '${time}'`],
      move: ['jobs', visits[place % visits.length]!.id, `scheduled_date = '${newDate}'`],
      'hand over': ['jobs', visits[place % visits.length]!.id, `assigned_to = '${randomUUID()}'`],
      'client phone': ['clients', business.client, `phone = 'elsewhere ${count}'`],
    }[name]!;
    await db.query(`update ${table} set ${what} where id = $1`, [id]);
  }

  async function sync(step: Extract<Step, { sync: unknown }>) {
    device.fates = [...step.sync];
    const { meanwhile } = step;
    device.meanwhile =
      meanwhile && (() => (meanwhile === 'other member' ? swapMembers() : change(meanwhile)));
    const outcomes = await Promise.all(
      [0, 1]
        .slice(step.inBothTabs ? 0 : 1)
        .map((tab) => device.use((app) => app.syncOfflineActions(), step.killed, tab)),
    );
    calm();
    if (outcomes.includes('killed')) await open();
  }

  async function swapMembers() {
    await device.signOut();
    member = (member + 1) % business.sessions.length;
    await signIn();
    await load();
  }

  /** Fills the queue with somebody else's changes, and leaves room for two. */
  const fillQueue = () =>
    device.use((app) =>
      app.withOfflineDataLock(async () => {
        const queue = await app.readQueue();
        const held = Array.from({ length: Math.max(0, 498 - queue.length) }, () => HELD as QueuedAction);
        await app.saveQueue([...held, ...queue]);
      }),
    );

  await open();
  await load();
  for (const step of steps) {
    if ('change' in step) await change(step, step.killed);
    else if ('add' in step) await add(step.add, step.killed);
    else if ('elsewhere' in step) await changeElsewhere(step);
    else if ('sync' in step) await sync(step);
    else if (step.phone === 'load') await load();
    else if (step.phone === 'other member') await swapMembers();
    else if (step.phone === 'queue nearly full') await fillQueue();
    else {
      if (step.phone === 'restart') device.close();
      await open();
    }
  }

  await device.deliverLate();
  for (const _session of business.sessions) {
    await swapMembers();
    for (let attempt = 0; attempt < 3; attempt += 1) await sync({ sync: [] });
  }
  const queue = await device.use((app) => app.getQueue());
  const entries = await db.query('select * from time_entries where business_id = $1', [business.id]);
  check({
    deeds,
    shifts,
    versions: await versionsOf(db, business.id),
    entries: entries.rows,
    waiting: queue === 'killed' ? [] : queue.filter(({ userId }) => userId !== HELD.userId),
    toldAtLast: device.errors.length,
    movedTo: device.reanchors.map(({ newDate }) => newDate),
  });
}
