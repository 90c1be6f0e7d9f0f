import { exclusively } from '../lock';

/**
 * Lets a background task of the app handle an event, after all earlier events. Tests take the lock `phone.events` too,
 * to wait until all events are handled.
 */
export function tellTask(handle: () => Promise<void> | undefined): void {
  exclusively('phone.events', async () => handle()).catch(() => {});
}
