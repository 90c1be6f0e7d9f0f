import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import type { Row } from '../../local/rows.ts';
import { useHomeData } from '@/run/home/day/useHomeData';
import type { TestBackend } from './backend.ts';
import { setClock } from './clock.ts';
import { setOnline } from './network.ts';
import { freshPhone } from './freshPhone.ts';
import { people } from './people.ts';
import { aClient, aJob } from './records.ts';

export const MONDAY = '2025-04-07';
export const TUESDAY = '2025-04-08';
export const JOBS_READ = { method: 'GET', path: '/rest/v1/jobs' };
export const JOB_WRITE = { method: 'PATCH', path: '/rest/v1/jobs' };

export const until = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 30_000, interval: 10 });

/**
 * The owner's phone at 09:40 on `MONDAY` in Brisbane, where the business is too. Each test finds the business without
 * work. Call it at the top of the file.
 */
export function homePhone(backend: TestBackend) {
  const phone = freshPhone(backend);
  const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);

  beforeEach(async () => {
    setClock(`${MONDAY}T09:40[Australia/Brisbane]`);
    setOnline(true);
    await sql('truncate jobs, invoices, user_schedules, user_services cascade');
    await sql("update profiles set tzid = 'Australia/Brisbane' where id = $1", [people.owner.id]);
  });
  afterEach(cleanup);

  function mount(day = MONDAY) {
    const hook = renderHook((viewed: string) => useHomeData(viewed), { initialProps: day });
    // Stops React's warnings: the state changes whenever the backend answers.
    Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
    return {
      get data() {
        return hook.result.current;
      },
      job: (id: string) => hook.result.current.rawJobs.find((job) => job.id === id),
      ids: () => hook.result.current.rawJobs.map(({ id }) => id),
      view: hook.rerender,
      close: hook.unmount,
      loaded: (count = 1) => until(() => expect(hook.result.current.loadCount).toBe(count)),
      /** Taps, and waits until the screen has been drawn again. */
      tap: <T>(task: () => Promise<T>): Promise<T> => act(task),
    };
  }

  return {
    ...phone,
    sql,
    setOnline,
    mount,
    /** The home screen once its first load is in. */
    async open(day = MONDAY) {
      const home = mount(day);
      await home.loaded();
      return home;
    },
    /** A job of Monday for a new client, which the phone has not seen yet. */
    async book(fields: Partial<Row<'jobs'>> = {}): Promise<string> {
      const client = aClient();
      const job = aJob({ client_id: client.id, scheduled_date: MONDAY, ...fields });
      await backend.insert('clients', [client]);
      await backend.insert('jobs', [job]);
      return job.id;
    },
  };
}
