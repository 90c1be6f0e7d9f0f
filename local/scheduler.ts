import { setTimeout as sleep } from 'node:timers/promises';
import type { RegionSetup } from './region.ts';

/**
 * Runs what migrations schedule with `cron.schedule` and sends what they queue with `net.http_post`, as the hosted
 * service does. Returns a function that stops this.
 */
export function startScheduler(regions: RegionSetup[]): () => Promise<void> {
  const stopping = new AbortController();
  const running = regions.map((region) =>
    keepRunning(region, stopping.signal).catch((error: Error) => {
      console.error(`The scheduled jobs of ${region.region} have stopped: ${error.message}`);
    }),
  );
  return async () => {
    stopping.abort();
    await Promise.all(running);
  };
}

async function keepRunning(setup: RegionSetup, signal: AbortSignal): Promise<void> {
  await storeSecrets(setup);
  const minuteNow = () => Math.floor(Date.now() / 60_000);
  let minute = minuteNow();
  await Promise.all([
    eachSecond(signal, async () => {
      if (minuteNow() === minute) return;
      minute = minuteNow();
      await runCronJobs(setup, new Date());
    }),
    eachSecond(signal, () => sendRequests(setup)),
  ]);
}

async function eachSecond(signal: AbortSignal, work: () => Promise<void>): Promise<void> {
  while (!signal.aborted) {
    await work();
    await sleep(1000, undefined, { signal }).catch(() => {});
  }
}

/** Stores the secrets with which jobs call the region's functions. In a hosted project that is done once by hand. */
export async function storeSecrets({ db, url, keys }: RegionSetup): Promise<void> {
  const secrets = { project_url: url, secret_key: keys.serviceRoleKey };
  for (const [name, secret] of Object.entries(secrets)) {
    await db.query('delete from vault.secrets where name = $1', [name]);
    await db.query('select vault.create_secret($1, $2)', [secret, name]);
  }
}

export async function runCronJobs({ region, db }: RegionSetup, at: Date): Promise<void> {
  const { rows } = await db.query<{ jobname: string; schedule: string; command: string }>(
    'select jobname, schedule, command from cron.job where active',
  );
  const due = rows.filter(({ schedule }) => isDue(schedule, at));
  await Promise.all(
    due.map(({ jobname, command }) =>
      db.query(command).catch((error: Error) => {
        console.error(`The scheduled job ${jobname} failed in ${region}: ${error.message}`);
      }),
    ),
  );
}

interface QueuedRequest {
  method: string;
  url: string;
  params: Record<string, string>;
  headers: Record<string, string>;
  body: unknown;
  timeout_milliseconds: number;
}

/** As many as the hosted service's `pg_net` sends at once. */
const BATCH = 200;

/** Sends the requests that have waited longest. The others wait until each of these has an answer or no time left. */
export async function sendRequests({ db }: RegionSetup): Promise<void> {
  const { rows } = await db.query<QueuedRequest>(
    `delete from net.http_request_queue
     where id in (select id from net.http_request_queue order by id limit $1) returning *`,
    [BATCH],
  );
  await Promise.all(rows.map(send));
}

async function send(request: QueuedRequest): Promise<void> {
  const { method, url, params, headers, body, timeout_milliseconds } = request;
  try {
    const address = new URL(url);
    for (const [name, value] of Object.entries(params)) address.searchParams.append(name, value);
    const { status } = await fetch(address, {
      method,
      headers,
      body: body === null ? null : JSON.stringify(body),
      signal: AbortSignal.timeout(timeout_milliseconds),
    });
    if (status >= 400) throw new Error(`status ${status}`);
  } catch (error) {
    console.error(`A request of the database to ${url} failed: ${(error as Error).message}`);
  }
}

/** Whether a schedule such as "0,30 8-17 * * 1-5" names the minute of `at`, in UTC. */
export function isDue(schedule: string, at: Date): boolean {
  const [minute = '', hour = '', day = '', month = '', weekday = ''] = schedule.split(' ');
  const isDay = names(day, at.getUTCDate(), 1);
  const isWeekday = names(weekday, at.getUTCDay()) || (at.getUTCDay() === 0 && names(weekday, 7));
  // If both fields limit the day, one match is enough.
  const areBothLimits = !day.startsWith('*') && !weekday.startsWith('*');
  return (
    names(minute, at.getUTCMinutes()) &&
    names(hour, at.getUTCHours()) &&
    names(month, at.getUTCMonth() + 1, 1) &&
    (areBothLimits ? isDay || isWeekday : isDay && isWeekday)
  );
}

function names(field: string, value: number, lowest = 0): boolean {
  return field.split(',').some((part) => {
    const [range = '', step = '1'] = part.split('/');
    const [first = 0, last = first] = range === '*' ? [lowest, Infinity] : range.split('-').map(Number);
    return value >= first && value <= last && (value - first) % Number(step) === 0;
  });
}
