import { listenersOf } from '@/core/store';
import type { Review } from './decisions';
import type { ImportSource } from './limits';
import type { GroupKind, ImportCounts } from '../../../supabase/functions/import-clients/wire';

type SourceTab = 'text' | 'file' | 'photo';

export interface ImportResult extends ImportCounts {
  /** After an undo that left something behind. */
  undoWarnings?: unknown[];
}

export interface ImportState extends Review {
  phase: 'input' | 'processing' | 'preview' | 'confirmed';
  message: string | null;

  tab: SourceTab;
  pastedText: string;
  sources: ImportSource[];
  /** A picked file or photos are on their way into `sources`. */
  isAdding: boolean;

  sessionId: string | null;
  revision: string | null;
  isMatching: boolean;
  /** How many a long list still has to be looked up. */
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

/** The state of one import sheet. */
export function createImportStore() {
  let state = INITIAL;
  let generation = 0;
  const { subscribe, notify } = listenersOf();

  function set(changes: Partial<ImportState>): void {
    state = { ...state, ...changes };
    notify();
  }

  /** Sets the state, after which nothing that is under way counts any more. */
  function abandon(changes: Partial<ImportState>): void {
    generation += 1;
    set(changes);
  }

  return {
    get: () => state,
    set,
    abandon,
    reset: () => abandon(INITIAL),
    /** To be called before waiting. Its answer tells afterwards whether the user has left meanwhile. */
    watchLeaving: () => {
      const started = generation;
      return () => generation !== started;
    },
    subscribe,
  };
}
