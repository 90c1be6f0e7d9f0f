import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { getRequestListener, type HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Hosts } from './backend.ts';
import { ConnectionCut } from './faults.ts';
import type { Service } from './region.ts';

export interface HttpServer {
  port: number;
  close: () => Promise<void>;
}

/**
 * Serves the hosts only on this machine's loopback addresses. Refuses other host names: a web site could point its own
 * name at this machine. With `port` 0 the system picks a port, but the `Host` header of requests must still name the
 * usual one. Throws EADDRINUSE if the port is taken.
 */
export async function serve(hosts: Hosts, port: number): Promise<HttpServer> {
  const listener = listenerFor(hosts);
  const servers = [await listen(listener, '127.0.0.1', port)];
  const close = async () => {
    await Promise.all(servers.map(closeServer));
  };
  try {
    // Some browsers resolve `localhost` to ::1. With port 0, callers use 127.0.0.1 itself.
    if (port) servers.push(await listen(listener, '::1', port));
  } catch (error) {
    const hasNoSuchAddress = ['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes(
      (error as NodeJS.ErrnoException).code!,
    );
    if (!hasNoSuchAddress) {
      await close();
      throw error;
    }
  }
  return { port: (servers[0]!.address() as AddressInfo).port, close };
}

async function listen(listener: RequestListener, host: string, port: number): Promise<Server> {
  // Lets URLs through that are too long, so that the service itself refuses them.
  const server = createServer({ maxHeaderSize: 100_000 }, listener).listen(port, host);
  await once(server, 'listening');
  return server;
}

async function closeServer(server: Server): Promise<void> {
  const closed = once(server, 'close');
  server.close();
  server.closeAllConnections();
  await closed;
}

function listenerFor(hosts: Hosts): RequestListener {
  const answer = async (incoming: Request, { outgoing }: HttpBindings): Promise<Response> => {
    const service = serviceAt(hosts, incoming.url);
    if (!service) return new Response('This host is not served here.\n', { status: 421 });
    const { method, headers, body, signal } = incoming;
    try {
      const init = { method, headers, body, signal, duplex: 'half' };
      const request = new Request(incoming.url, init);
      const response = await service(request);
      // Reads the rest of the request first: a client that is still sending would never see the answer.
      if (!request.bodyUsed) await request.body?.pipeTo(new WritableStream());
      return response;
    } catch (error) {
      if (!(error instanceof ConnectionCut) && !signal.aborted) {
        console.error(error);
        return new Response(null, { status: 500 });
      }
      // Sends nonsense: if a kept connection just closes, browsers quietly repeat the request, even a POST.
      outgoing.socket?.end('cut\r\n\r\n');
      return RESPONSE_ALREADY_SENT;
    }
  };
  return getRequestListener(answer as never, { overrideGlobalObjects: false }) as RequestListener;
}

function serviceAt(hosts: Hosts, url: string): Service | undefined {
  const host = URL.parse(url)?.host ?? '';
  return Object.hasOwn(hosts, host) ? hosts[host] : undefined;
}

/**
 * Sends this process's requests to our own hosts straight to their service, as tests don't serve them at their usual
 * ports. Returns a function that undoes this.
 */
export function routeOwnHosts(hosts: Hosts): () => void {
  const outward = globalThis.fetch;
  globalThis.fetch = async (input, init) => {
    const service = serviceAt(hosts, input instanceof Request ? input.url : String(input));
    if (!service) return outward(input, init);
    const request = new Request(input, init);
    const signal = init?.signal ?? request.signal;
    signal.throwIfAborted();
    const aborted = new Promise<never>((_resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason as Error), { once: true });
    });
    try {
      return await Promise.race([service(request), aborted]);
    } catch (error) {
      if (error instanceof ConnectionCut) throw new TypeError('fetch failed', { cause: error });
      throw error;
    }
  };
  return () => {
    globalThis.fetch = outward;
  };
}
