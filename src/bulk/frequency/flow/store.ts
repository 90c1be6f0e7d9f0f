import { createStore } from '@/core/store';
import type { DateRule, FrequencyChange, FrequencyChangeBook } from '../types';

export type ChangeFrequencyStep = 'which' | 'frequency' | 'check' | 'progress';

export interface FlowValues {
  step: ChangeFrequencyStep;
  loading: boolean;
  loadError: 'offline' | 'failed' | null;
  book: FrequencyChangeBook | null;

  /** The ids of the series' next visits ("heads"). */
  selected: ReadonlySet<string>;
  /** Frequency names, and `LAST_CHANGE_CHIP`. */
  chips: ReadonlySet<string>;
  search: string;
  crew: string | null;
  /** How many series were ticked from a draft. */
  draftRestored: number | null;
  /** Whether the selection may replace the draft on the phone. */
  ownsDraft: boolean;

  target: string | null;
  rule: DateRule;
  /** The dates that the user picked, by head job id. */
  chosen: Readonly<Record<string, string>>;
  overAck: boolean;
  nthAck: boolean;

  /** The server's latest answer. */
  change: FrequencyChange | null;
  /** What `refreshChange` read last, with `items`. */
  detail: FrequencyChange | null;
  /** The id of the paused change whose rest is being planned again. */
  continuing: string | null;
  connectionLost: boolean;
  putBackNote: { done: number } | null;

  busy: boolean;
  actionError: string | null;
}

const INITIAL: FlowValues = {
  step: 'which',
  loading: true,
  loadError: null,
  book: null,
  selected: new Set(),
  chips: new Set(),
  search: '',
  crew: null,
  draftRestored: null,
  ownsDraft: false,
  target: null,
  rule: 'fit',
  chosen: {},
  overAck: false,
  nthAck: false,
  change: null,
  detail: null,
  continuing: null,
  connectionLost: false,
  putBackNote: null,
  busy: false,
  actionError: null,
};

/** What the flow remembers and the sheet doesn't draw. */
interface Marks {
  isOpen: boolean;
  hasClosed: boolean;
  /** Jobs have probably changed on the server, so the screen below must reload. */
  hasChanged: boolean;
  /** A start was sent and is not answered: jobs may be changing. */
  mayHaveStarted: boolean;
  /** Stays the same if a plan is sent again, so that the change starts only once. */
  requestId: string | null;
  /** The number of the current progress loop. Older loops stop. */
  loop: number;
}

export type FlowStore = ReturnType<typeof createFlowStore>;

/** Each opening of the sheet has its own store, so a late answer never reaches the next opening. */
export function createFlowStore() {
  const marks: Marks = {
    isOpen: false,
    hasClosed: false,
    hasChanged: false,
    mayHaveStarted: false,
    requestId: null,
    loop: 0,
  };
  return { marks, ...createStore(INITIAL) };
}
