/*
 * Runs the state behind a sheet that changes the frequency of many series. Each opening gets its
 * own store; React renders from its values, further values are derived from them, and the actions
 * receive the store, the derived values and the host. The caller gets all of it as one flat
 * object.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { actionsOf } from './flow/actions';
import { keepDraft } from './flow/draft';
import { open, type FlowHost } from './flow/opening';
import { createFlowStore, type FlowStore } from './flow/store';
import { useDerivedValues } from './flow/useDerivedValues';

const DRAFT_AFTER_MS = 600;

export interface ChangeFrequencyOptions extends FlowHost {
  visible: boolean;
}

export type ChangeFrequencyFlowState = ReturnType<typeof useChangeFrequencyFlow>;

export function useChangeFrequencyFlow({ visible, ...host }: ChangeFrequencyOptions) {
  const store = useStoreOfOpening(visible);
  const values = useSyncExternalStore(store.subscribe, store.get);
  const derived = useDerivedValues(values);

  useEffect(() => (visible ? open(store) : undefined), [visible, store]);

  const { selected, chips, target, rule, step } = values;
  useEffect(() => {
    if (!visible) return;
    // A change to a listed value clears the timer and starts another, so a draft is kept only
    // after 600 ms without one. The store is read when the timer fires, not when it is set.
    const timer = setTimeout(() => void keepDraft(store.get()), DRAFT_AFTER_MS);
    return () => clearTimeout(timer);
  }, [visible, store, selected, chips, target, rule, step]);

  return { ...values, ...derived, ...actionsOf(store, derived, host) };
}

/** A closing sheet keeps its store, so that it slides out as it looked. */
function useStoreOfOpening(visible: boolean): FlowStore {
  const [store, setStore] = useState(createFlowStore);
  const [wasVisible, setWasVisible] = useState(visible);
  // Setting state while rendering makes React render again at once, so a reopened sheet doesn't
  // first paint the last opening's values.
  if (visible !== wasVisible) {
    setWasVisible(visible);
    if (visible) setStore(createFlowStore());
  }
  return store;
}
