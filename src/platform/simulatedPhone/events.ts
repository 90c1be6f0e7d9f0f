import { exclusively } from '../lock';

/** Lets a task of the app handle an event, once it has handled all earlier ones. A journey sees by the lock when it is done. */
export function tellTask(handle: () => Promise<void> | undefined): void {
  exclusively('phone.events', async () => handle()).catch(() => {});
}
