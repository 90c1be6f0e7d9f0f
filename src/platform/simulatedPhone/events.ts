import { exclusively } from '../lock';

/** Lets a task of the app handle an event, after all earlier events. Tests take the same lock to wait for the end. */
export function tellTask(handle: () => Promise<void> | undefined): void {
  exclusively('phone.events', async () => handle()).catch(() => {});
}
