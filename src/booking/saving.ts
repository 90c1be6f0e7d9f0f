import type { Wizard } from './types';

// The running saves of all wizards: a screen mounts several, and they share the phone's records.
const running = new Set<Promise<unknown>>();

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

/** Resolves once the running saves have ended. The next wizard waits for this, as a save can outlive its wizard. */
export async function savesEnded(): Promise<void> {
  await Promise.allSettled(running);
}
