import { afterEach, beforeAll, describe, expect, test } from 'vitest';
import type { Hosts } from './backend.ts';
import { createFaults, type Fault } from './faults.ts';
import { routeOwnHosts, serve } from './http.ts';

const faults = createFaults();
const served: string[] = [];
const service = faults.wrap(async (request) => {
  served.push(await request.text());
  return new Response('done');
});

const send = async (address: string, body = '', signal?: AbortSignal) => {
  const response = await fetch(`${address}/jobs`, { method: 'POST', body, signal });
  return `${response.status} ${await response.text()}`;
};
const jobs = { method: 'POST', path: '/jobs' };
const NO_ANSWER = 'fetch failed';

afterEach(() => {
  faults.reset();
  served.length = 0;
});

describe.each(['over the network', 'inside this process'])('%s', (road) => {
  let address: string;

  beforeAll(async () => {
    if (road === 'inside this process') {
      address = 'http://localhost:4601';
      return routeOwnHosts({ 'localhost:4601': service });
    }
    const hosts: Hosts = {};
    const server = await serve(hosts, 0);
    hosts[`127.0.0.1:${server.port}`] = service;
    address = `http://127.0.0.1:${server.port}`;
    return server.close;
  });

  test.each<[Fault, string, number]>([
    ['cut', NO_ANSWER, 0],
    ['lost-answer', NO_ANSWER, 1],
    [{ status: 503, body: { message: 'busy' } }, '503 {"message":"busy"}', 0],
    [{ status: 429 }, '429 ', 0],
  ])('%j hits one request, the next is well', async (fault, outcome, timesServed) => {
    await send(address); // so that the next request reuses a connection
    served.length = 0;
    faults.next(jobs, fault);
    expect(await send(address).catch((error: Error) => error.message)).toBe(outcome);
    expect(served).toHaveLength(timesServed);
    expect(await send(address)).toBe('200 done');
  });

  test.each([
    ['stall', 0],
    ['late-answer', 1],
  ] as const)('%s waits for the release', async (fault, servedMeanwhile) => {
    const held = faults.next(jobs, fault);
    const answer = send(address);
    // Once a second request is answered, the first has had enough time.
    await expect.poll(() => faults.requests(jobs)).toHaveLength(1);
    expect(await send(address, 'second')).toBe('200 done');
    expect(served.filter((body) => body !== 'second')).toHaveLength(servedMeanwhile);
    expect(faults.requests(jobs).map((request) => request.status)).toEqual([undefined, 200]);
    held.release();
    expect(await answer).toBe('200 done');
    expect(served).toHaveLength(2);
  });

  test('a client that gives up ends the wait, and its request is not served', async () => {
    const held = faults.next(jobs, 'stall');
    const client = new AbortController();
    const answer = send(address, '', client.signal);
    await expect.poll(() => faults.requests(jobs)).toHaveLength(1);
    client.abort();
    await expect(answer).rejects.toThrow('This operation was aborted');
    await send(address, 'next');
    held.release();
    await send(address, 'last');
    expect(served).toEqual(['next', 'last']);
  });
});

test('a fault that is planned for a request spares those by which the log is written meanwhile', async () => {
  const write = new Request('http://localhost:4601/rest/v1/jobs', { method: 'DELETE' });
  const backend = faults.wrap(async ({ url }) =>
    url.includes('log-events') ? backend(write) : new Response(),
  );
  faults.next({ method: 'DELETE' }, { status: 500 });
  const log = await backend(new Request('http://localhost:4601/functions/v1/log-events', { method: 'POST' }));
  expect([log.status, (await backend(write)).status]).toEqual([200, 500]);
});
