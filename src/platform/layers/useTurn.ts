import { useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import type { ModalProps } from 'react-native';

/** A modal that the system refused to show never reports its end, and must not block the others for good. */
const LONGEST_CLOSING_MS = 1500;

/** The modals that are on their way out, each with the timer that stops waiting for it. */
const closing = new Map<string, ReturnType<typeof setTimeout>>();
const waiting = new Set<() => void>();

function noteClosing(id: string, longestMs: number): void {
  if (!longestMs) return noteGone(id);
  clearTimeout(closing.get(id));
  closing.set(
    id,
    setTimeout(() => noteGone(id), longestMs),
  );
}

function noteGone(id: string): void {
  clearTimeout(closing.get(id));
  closing.delete(id);
  if (!closing.size) for (const open of waiting) open();
}

interface Options {
  /** False for a modal that comes and goes at once: it waits for none, and none waits for it. */
  takesTurns: boolean;
  /** How long the system takes to remove a modal that is unmounted while open. It reports no end then. */
  unmountMs: number;
}

/**
 * Holds an opening modal back until those that are closing have gone. Returns `visible` and `onDismiss` for
 * the system's modal. The caller's `onDismiss` comes once for each closing, even if the modal never showed.
 */
export function useTurn({ visible = true, onDismiss }: ModalProps, { takesTurns, unmountMs }: Options) {
  const id = useId();
  const [hasTurn, setHasTurn] = useState(false);
  if (hasTurn && !visible) setHasTurn(false);

  // React runs all clean-ups of a commit before its effects. So when one tap closes a modal and opens
  // another, the closing is noted first, whichever of the two comes first in the tree.
  useLayoutEffect(() => {
    if (hasTurn) return () => noteClosing(id, LONGEST_CLOSING_MS);
  }, [id, hasTurn]);
  useLayoutEffect(
    () => () => {
      if (closing.has(id)) noteClosing(id, unmountMs);
    },
    [id, unmountMs],
  );
  useLayoutEffect(() => {
    if (!takesTurns || !visible || hasTurn) return;
    const open = () => setHasTurn(true);
    if (!closing.size) return open();
    waiting.add(open);
    return () => void waiting.delete(open);
  }, [takesTurns, visible, hasTurn]);

  const wasVisible = useRef(false);
  const tellDismissed = useEffectEvent(() => onDismiss?.());
  useLayoutEffect(() => {
    if (wasVisible.current && !visible && !closing.has(id)) tellDismissed();
    wasVisible.current = visible;
  }, [id, visible]);

  if (!takesTurns) return { visible, onDismiss: undefined };
  return {
    visible: hasTurn,
    onDismiss: () => {
      noteGone(id);
      onDismiss?.();
    },
  };
}
