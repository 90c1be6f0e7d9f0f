import type { Wizard } from './types';

// Of all wizards: a screen mounts several, and they share the phone's records.
const running = new Set<Promise<unknown>>();

/** Runs a confirm, a recovery or its clearing with `saving` on. Does nothing while the wizard is at another. */
export async function whileSaving({ store }: Wizard, save: () => Promise<unknown>): Promise<void> {
  if (store.get().saving) return;
  store.set({ saving: true });
  const saved = save();
  running.add(saved);
  try {
    await saved;
  } finally {
    running.delete(saved);
    store.set({ saving: false });
  }
}

/** A save goes on when its wizard is closed. The next opening waits for this before it reads what was left. */
export async function savesEnded(): Promise<void> {
  await Promise.allSettled(running);
}
