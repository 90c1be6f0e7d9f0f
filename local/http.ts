import { serve as serveNode, type HttpBindings } from '@hono/node-server';
import type { Hosts } from './backend.ts';
import { ConnectionCut } from './faults.ts';

export interface HttpServer {
  port: number;
  close(): Promise<void>;
}

/**
 * Serves the hosts on this machine's loopback address alone. Names that are not ours are refused, so
 * that a web page elsewhere can't reach in by pointing its own name at this machine.
 * With `port` 0 the system picks one; the hosts keep the port that they are known by.
 */
export function serve(hosts: Hosts, port: number): Promise<HttpServer> {
  return new Promise((resolve, reject) => {
    const answer = async (request: Request, { outgoing }: HttpBindings): Promise<Response> => {
      const service = hosts[request.headers.get('host') ?? ''];
      if (!service) return new Response('This host is not served here.\n', { status: 421 });
      try {
        return await service(request);
      } catch (error) {
        if (!(error instanceof ConnectionCut)) console.error(error);
        else outgoing.destroy();
        return new Response(null, { status: 500 });
      }
    };
    const server = serveNode({ fetch: answer as never, hostname: '127.0.0.1', port }, (address) => {
      resolve({
        port: address.port,
        close: () =>
          new Promise((done) => {
            server.close(() => done());
            if ('closeAllConnections' in server) server.closeAllConnections();
          }),
      });
    });
    server.once('error', reject);
  });
}

/**
 * Node can't resolve names such as `au.localhost`: requests that this process makes to our own hosts
 * go straight to their service. Answers the way back.
 */
export function routeOwnHosts(hosts: Hosts): () => void {
  const outward = globalThis.fetch;
  globalThis.fetch = async (input, init) => {
    const request = new Request(input, init);
    const service = hosts[new URL(request.url).host];
    if (!service) return outward(input, init);
    const { signal } = request;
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
