import { createStore } from '@/core/store';
import type { Review } from './decisions';
import type { ImportSource } from './limits';
import type { GroupKind, ImportCounts } from '../../../supabase/functions/import-clients/wire';

type SourceTab = 'text' | 'file' | 'photo';

export interface ImportResult extends ImportCounts {
  /** Set after an incomplete undo. */
  undoWarnings?: unknown[];
}

export interface ImportState extends Review {
  phase: 'input' | 'processing' | 'preview' | 'confirmed';
  message: string | null;

  tab: SourceTab;
  pastedText: string;
  sources: ImportSource[];
  /** A picked file or photo is being read. */
  isAdding: boolean;

  sessionId: string | null;
  revision: string | null;
  isMatching: boolean;
  /** While `isMatching`, how many addresses of a long list must still be looked up. */
  addressesLeft: number;
  isMatchLimited: boolean;
  expandedId: string | null;
  filter: GroupKind | 'all';

  isConfirming: boolean;
  result: ImportResult | null;
  isUndoing: boolean;
}

const INITIAL: ImportState = {
  phase: 'input',
  message: null,
  tab: 'text',
  pastedText: '',
  sources: [],
  isAdding: false,
  sessionId: null,
  groups: [],
  revision: null,
  choices: {},
  blockedTargets: new Set(),
  isMatching: false,
  addressesLeft: 0,
  isMatchLimited: false,
  expandedId: null,
  filter: 'all',
  isConfirming: false,
  result: null,
  isUndoing: false,
};

export type ImportStore = ReturnType<typeof createImportStore>;

export function createImportStore() {
  const { get, set, subscribe } = createStore(INITIAL);
  let generation = 0;

  /** Changes the state, and makes running requests drop their results. */
  function abandon(changes: Partial<ImportState>): void {
    generation += 1;
    set(changes);
  }

  return {
    get,
    set,
    abandon,
    reset: () => abandon(INITIAL),
    /** Call it before waiting. The returned function says whether the user has left since. */
    watchLeaving: () => {
      const started = generation;
      return () => generation !== started;
    },
    subscribe,
  };
}
