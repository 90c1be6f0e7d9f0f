import { newRequestId } from '../frequencyData';
import type { DateRule, FrequencyChangeCandidate } from '../types';
import { removeDraft } from './draft';
import { runAction } from './failures';
import { close, reload, type FlowHost } from './opening';
import { openChange } from './progress';
import { headIds, toggled, withTarget, withChipToggled } from './selection';
import { confirmPlan } from './start';
import { changeKeptBack, continueRest, finishHere, pause, putBackAll } from './steering';
import type { ChangeFrequencyStep, FlowStore } from './store';
import type { DerivedValues } from './useDerivedValues';

/** The actions of the sheet's controls. `shown` has the values that the user saw. */
export function actionsOf(store: FlowStore, shown: DerivedValues, host: FlowHost) {
  const { get, set } = store;
  const { plan, suggested, lastChange } = shown;
  const clearSelection = () => set({ selected: new Set(), chips: new Set(), draftRestored: null });

  return {
    reload: () => reload(store),
    close: () => close(store, host),
    setStep: (step: ChangeFrequencyStep) => set({ step }),

    setSearch: (search: string) => set({ search }),
    setCrew: (crew: string | null) => set({ crew }),
    toggleChip: (key: string) =>
      set({ ...withChipToggled(shown.candidates, get(), key), draftRestored: null }),
    toggleCard: (series: FrequencyChangeCandidate) => {
      if (!series.blocked) set({ selected: toggled(get().selected, series.head_job_id) });
    },
    addNthLeftOut: () => set({ selected: new Set([...get().selected, ...headIds(shown.nthLeftOut)]) }),
    clearSelection,
    startOver: () => {
      clearSelection();
      set({ target: null, rule: 'fit', chosen: {} });
      void removeDraft(get());
    },

    goFrequency: () => {
      if (suggested) set({ target: get().target ?? suggested, step: 'frequency' });
    },
    setTarget: (target: string) => set(withTarget(get(), target, get().rule)),
    setRule: (rule: DateRule) => set(withTarget(get(), get().target, rule)),

    goCheck: () => {
      if (!plan) return;
      // If an earlier request may have reached the server, its id is kept, so that the server recognises a repetition.
      if (!store.marks.mayHaveStarted) store.marks.requestId = newRequestId();
      set({ overAck: false, nthAck: false, actionError: null, step: 'check' });
    },
    chooseDate: (headJobId: string, date: string) =>
      set({ chosen: { ...get().chosen, [headJobId]: date }, overAck: false }),
    setOverAck: (overAck: boolean) => set({ overAck }),
    setNthAck: (nthAck: boolean) => set({ nthAck }),
    confirm: async () => {
      const { target } = get();
      if (plan && target && shown.canChange) await confirmPlan(store, plan, target);
    },

    openLastChange: async () => {
      if (lastChange) await runAction(store, () => openChange(store, lastChange.id));
    },
    pause: () => pause(store),
    continueRest: () => continueRest(store),
    backToProgress: () => set({ continuing: null, step: 'progress' }),
    finishHere: () => finishHere(store),
    putBackAll: () => putBackAll(store),
    changeKeptBack: () => changeKeptBack(store),
  };
}
