import { setTimeout as sleep } from 'node:timers/promises';
import type { Hosts } from '../backend.ts';
import { serve, type HttpServer } from '../http.ts';

/**
 * Serves the hosts at the port. A command calls this first, so that no two run at one port. Waits a moment if a command
 * that was stopped still holds the port.
 */
export async function takePort(hosts: Hosts, port: number): Promise<HttpServer> {
  const patience = Date.now() + 2000;
  for (;;) {
    try {
      return await serve(hosts, port);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE' || Date.now() > patience) throw error;
      await sleep(100);
    }
  }
}
