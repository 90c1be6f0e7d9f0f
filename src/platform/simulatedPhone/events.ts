import { exclusively } from '../lock';

/**
 * Lets a task of the app handle an event, once all earlier ones are handled. Tests wait for the lock to know that it is
 * done.
 */
export function tellTask(handle: () => Promise<void> | undefined): void {
  exclusively('phone.events', async () => handle()).catch(() => {});
}
