import { useLayoutEffect, useState } from 'react';
import { useSameValue } from '@/app/ui/useSameValue';
import { isOperator } from '@/core/identity';
import { loadComposerData } from './load';
import { openOnQuickText } from './moves';
import { createComposerStore } from './store';
import type { ComposerOptions, ComposerStore } from './types';

/** If one of these changes, the open composer starts afresh. */
const subjectOf = ({ clientId, knownContact, defaultAudience, initialChannel }: ComposerOptions) =>
  JSON.stringify([clientId, knownContact?.id, defaultAudience, initialChannel, isOperator()]);

/** If one of these changes, the data is reloaded, and the user's input stays. */
const scopeOf = ({ propertyId, targetDate, isReschedule, jobIds }: ComposerOptions) =>
  JSON.stringify([propertyId, targetDate, isReschedule, jobIds]);

/** Null until the composer first opens. The store stays while the closed sheet slides away. */
export function useOpening(visible: boolean, given: ComposerOptions): ComposerStore | null {
  const options = useSameValue(given);
  const subject = visible ? subjectOf(options) : null;
  const [opening, setOpening] = useState({
    subject: null as string | null,
    store: null as ComposerStore | null,
  });
  const { store } = opening;
  if (opening.subject !== subject)
    setOpening({ subject, store: visible ? createComposerStore(options) : store });

  useLayoutEffect(() => {
    if (visible && store) takeOptions(store, options);
  }, [visible, store, options]);
  return store;
}

function takeOptions(store: ComposerStore, options: ComposerOptions): void {
  const before = store.get();
  const isNew = before.loadCount === 0;
  store.set({ options });
  if (isNew || scopeOf(before.options) !== scopeOf(options)) void loadComposerData(store);
  if (isNew || before.options.onWayText !== options.onWayText) void openOnQuickText(store);
}
