import { once } from 'node:events';
import { request as ask, type IncomingMessage } from 'node:http';
import { connect } from 'node:net';
import { networkInterfaces } from 'node:os';
import { text } from 'node:stream/consumers';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import type { Hosts } from './backend.ts';
import { findBrowser } from './chromium.ts';
import { createFaults } from './faults.ts';
import { serve } from './http.ts';
import { allowOwnPages } from './origins.ts';
import type { Service } from './region.ts';

const OWN = 'localhost:4601';

async function start(service: Service, port = 0): Promise<number> {
  const server = await serve({ [OWN]: service } satisfies Hosts, port);
  onTestFinished(server.close);
  return server.port;
}

interface Question {
  /** The address that is called. `host` goes into the Host header. */
  at?: string;
  host?: string;
  method?: string;
  path?: string;
  body?: string;
}

async function get(port: number, { at = '127.0.0.1', host = OWN, method, path, body = '' }: Question) {
  const request = ask({ host: at, port, method, path, headers: { host } });
  request.end(body);
  const [[response]] = await Promise.all([once(request, 'response'), once(request, 'finish')]);
  const { statusCode: status, headers } = response as IncomingMessage;
  return { status, headers, body: await text(response) };
}

test.each(['evil.example:4601', 'localhost', 'localhost:80', 'constructor'])(
  'a request for the host %s is refused',
  async (host) => {
    const port = await start(async () => new Response('secret'));
    expect(await get(port, { host })).toMatchObject({ status: 421 });
  },
);

test('the loopback addresses answer, and no other one', async () => {
  const probe = await serve({}, 0);
  await probe.close();
  const port = await start(async () => new Response('here'), probe.port);
  for (const { address, scopeid } of Object.values(networkInterfaces()).flatMap((all) => all ?? [])) {
    if (scopeid) continue; // such an address needs the name of its network, too
    const answer = await get(port, { at: address }).catch((error: NodeJS.ErrnoException) => error.code);
    const isLoopback = ['127.0.0.1', '::1'].includes(address);
    expect(answer, address).toEqual(isLoopback ? expect.objectContaining({ body: 'here' }) : 'ECONNREFUSED');
  }
});

test('a port in use is reported', async () => {
  const port = await start(async () => new Response());
  await expect(serve({}, port)).rejects.toMatchObject({ code: 'EADDRINUSE' });
});

test('a large upload arrives whole, and one that nobody reads is answered too', async () => {
  const port = await start(async (request) => {
    if (request.url.endsWith('/unread')) return new Response('no', { status: 413 });
    return Response.json((await request.arrayBuffer()).byteLength);
  });
  const upload = 'x'.repeat(30_000_000);
  const whole = await get(port, { method: 'POST', body: upload });
  expect(whole).toMatchObject({ status: 200, body: String(upload.length) });
  expect(await get(port, { method: 'POST', path: '/unread', body: upload })).toMatchObject({ status: 413 });
});

test('HEAD gets the headers alone', async () => {
  const port = await start(
    async ({ method }) =>
      new Response(method === 'HEAD' ? null : 'x', { headers: { 'content-range': '*/57' } }),
  );
  const answer = await get(port, { method: 'HEAD' });
  expect(answer).toMatchObject({ status: 200, headers: { 'content-range': '*/57' }, body: '' });
});

test('a service learns that its client has gone', async () => {
  const gone = Promise.withResolvers<void>();
  const came = Promise.withResolvers<void>();
  const port = await start(async ({ signal }) => {
    signal.addEventListener('abort', () => gone.resolve());
    came.resolve();
    await gone.promise;
    return new Response();
  });
  const client = connect(port, '127.0.0.1');
  client.write(`GET / HTTP/1.1\r\nHost: ${OWN}\r\n\r\n`);
  await came.promise;
  client.destroy();
  await gone.promise;
});

test('a page of the app reads the answers of its region, and repeats no request whose answer was lost', async () => {
  const faults = createFaults();
  const server = await serve(
    {
      'localhost:4600': async () => new Response('The app', { headers: { 'content-type': 'text/html' } }),
      [OWN]: allowOwnPages(faults.wrap(async (request) => new Response(await request.text()))),
    },
    0,
  );
  onTestFinished(server.close);
  const rule = `--host-resolver-rules=MAP localhost 127.0.0.1:${server.port}`;
  const browser = await chromium.launch({ executablePath: findBrowser(), args: [rule] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto('http://localhost:4600');
  const post = () =>
    page.evaluate(async () => {
      const response = await fetch('http://localhost:4601/', { method: 'POST', body: 'mine' });
      return response.text();
    });

  expect(await post()).toBe('mine');
  faults.next({ method: 'POST' }, 'lost-answer');
  await expect(post()).rejects.toThrow('Failed to fetch');
  expect(faults.requests()).toHaveLength(2);
});
