import { t, type TextKey } from '@/i18n/messages';
import { pickDocument } from '@/platform/documents';
import {
  newSourceId,
  pastedSource,
  requireVisualRoom,
  SourceRefused,
  visualCount,
  withSource,
} from './limits';
import { readFile } from './readFile';
import { type PhotoOrigin, pickPhotos, readPhoto } from './readPhoto';
import type { ImportState, ImportStore } from './store';

// Adds sources to the import, and removes them.

export function addTextSource(store: ImportStore): Promise<void> {
  return adding(store, 'clients.importCouldNotReadFile', (set) => {
    const { pastedText, sources } = store.get();
    const text = pastedText.trim();
    if (text) set({ sources: withSource(sources, pastedSource(text, sources)), pastedText: '' });
  });
}

export function addFileSource(store: ImportStore): Promise<void> {
  return adding(store, 'clients.importCouldNotReadFile', async (set) => {
    const file = await pickDocument();
    if (!file) return;
    set({ isAdding: true });
    const source = await readFile(file, store.get().sources);
    set({ sources: withSource(store.get().sources, source) });
  });
}

/** The first photo that is refused ends the batch; those before it stay. */
export function addPhotoSource(store: ImportStore, origin: PhotoOrigin): Promise<void> {
  return adding(store, 'clients.importCameraUnavailable', async (set) => {
    const picked = await pickPhotos(origin, requireVisualRoom(store.get().sources));
    set({ isAdding: true });
    for (const [place, uri] of picked.entries()) {
      const content = await readPhoto(uri);
      if (!content) continue;
      const { sources } = store.get();
      const label = t('clients.photoLabelN', { n: visualCount(sources) + 1 });
      set({
        sources: withSource(sources, { id: `${newSourceId()}_${place}`, label, content, format: 'image' }),
      });
    }
  });
}

export const removeSource = (store: ImportStore, id: string): void =>
  store.set({ sources: store.get().sources.filter((source) => source.id !== id) });

type SetState = (changes: Partial<ImportState>) => void;

/** Runs `add`, and shows its failure. If the sheet is closed meanwhile, the result is dropped. */
async function adding(store: ImportStore, failureKey: TextKey, add: (set: SetState) => Promise<void> | void) {
  const hasLeft = store.watchLeaving();
  const set: SetState = (changes) => {
    if (!hasLeft()) store.set(changes);
  };
  set({ message: null });
  try {
    await add(set);
  } catch (error) {
    set({ message: error instanceof SourceRefused ? error.message : t(failureKey) });
  }
  set({ isAdding: false });
}
