import {
  createContext,
  useContext,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { ModalProps } from 'react-native';

/** A modal that the system refused to show never reports that it came or went, and must not block the others for good. */
const LONGEST_MS = 3000;

/** The modals that are closing. Once the system is told to close one, it has a timer, which stops waiting for it. */
const closing = new Map<string, ReturnType<typeof setTimeout> | undefined>();
const waiting = new Set<() => void>();
const SYSTEM_SHEET = 'system';

export const SurroundingModal = createContext<{ id?: string; isOpen: boolean }>({ isOpen: true });

/** On iOS, the modals that slide in or have done so, each with the modal that surrounds it. */
const onScreen = new Map<string, { around?: string; hasCome: boolean }>();

const holdsAnother = (id?: string): boolean => [...onScreen.values()].some(({ around }) => around === id);
/**
 * Whether iOS can close the modal now: only after it has slid in, and when nothing is left over it. The system's pickers
 * answer while they still slide out.
 */
const canLeave = (id: string): boolean =>
  onScreen.get(id)?.hasCome !== false && !holdsAnother(id) && !closing.has(SYSTEM_SHEET);

/** Of two modals that open beside each other at once, iOS would show only one. */
function noteComing(id: string, around?: string): void {
  const place = { around, hasCome: false };
  onScreen.set(id, place);
  setTimeout(() => {
    if (onScreen.get(id) !== place) return;
    onScreen.delete(id);
    for (const turn of waiting) turn();
  }, LONGEST_MS);
}

function noteLeaving(id: string, longestMs: number): void {
  if (!longestMs) return noteGone(id);
  clearTimeout(closing.get(id));
  closing.set(
    id,
    setTimeout(() => noteGone(id), longestMs),
  );
}

function noteGone(id: string): void {
  onScreen.delete(id);
  noteStaying(id);
}

function noteStaying(id: string): void {
  clearTimeout(closing.get(id));
  closing.delete(id);
  for (const turn of waiting) turn();
}

/**
 * Opens a sheet of the system, such as a picker, once no modal slides in or out. While it slides out, no modal opens or
 * closes.
 */
export async function takeTurn<Answer>(open: () => Promise<Answer>, closingMs: number): Promise<Answer> {
  // The tap that opens it may have closed a modal, which React first has to render.
  await new Promise((resolve) => setTimeout(resolve));
  await new Promise<void>((resolve) => {
    const turn = () => {
      if (closing.size || [...onScreen.values()].some(({ hasCome }) => !hasCome)) return;
      waiting.delete(turn);
      resolve();
    };
    waiting.add(turn);
    turn();
  });
  try {
    return await open();
  } finally {
    noteLeaving(SYSTEM_SHEET, closingMs);
  }
}

interface Options {
  /** Whether the modal waits for others that are closing, and they for it. */
  takesTurns: boolean;
  /**
   * For iOS, which shows a second modal only if it is inside the first. Otherwise, the second has to wait. The app also
   * freezes if a modal closes while it slides in, or before the modal inside it has closed.
   */
  isStacked?: boolean;
  /** How long the system takes to remove a modal that is unmounted while open. No event reports that it is gone. */
  unmountMs: number;
}

/**
 * Delays an opening modal until all closing ones are gone. Returns `visible` and the events for the system's modal, and
 * `inside` for the modals in it. Calls the caller's `onDismiss` even if the modal is closed while it waits.
 */
export function useTurn(props: ModalProps, { takesTurns, isStacked, unmountMs }: Options) {
  const { onDismiss } = props;
  const id = useId();
  const around = useContext(SurroundingModal);
  const visible = props.visible !== false && around.isOpen;
  const inside = useMemo(() => ({ id, isOpen: visible }), [id, visible]);
  const [hasTurn, setHasTurn] = useState(false);
  if (hasTurn && !visible && canLeave(id)) setHasTurn(false);

  // React runs all clean-ups of a commit before its effects. So when one tap closes a modal and opens
  // another, the closing is noted first, whichever of the two comes first in the tree.
  const isOpen = hasTurn && visible;
  useLayoutEffect(() => {
    if (!isOpen) return;
    // The modal was opened again before it could close.
    if (closing.has(id)) noteStaying(id);
    return () => void closing.set(id, undefined);
  }, [id, isOpen]);
  useLayoutEffect(() => (hasTurn ? () => noteLeaving(id, LONGEST_MS) : undefined), [id, hasTurn]);
  useLayoutEffect(
    () => () => {
      if (closing.has(id)) noteLeaving(id, unmountMs);
    },
    [id, unmountMs],
  );
  useLayoutEffect(() => {
    if (!takesTurns || visible === hasTurn) return;
    const turn = () => {
      if (visible ? closing.size || holdsAnother(around.id) : !canLeave(id)) return;
      if (visible && isStacked) noteComing(id, around.id);
      setHasTurn(visible);
    };
    waiting.add(turn);
    turn();
    return () => void waiting.delete(turn);
  }, [id, around.id, takesTurns, isStacked, visible, hasTurn]);

  const wasVisible = useRef(false);
  const tellDismissed = useEffectEvent(() => onDismiss?.());
  useLayoutEffect(() => {
    if (wasVisible.current && !visible && !closing.has(id)) tellDismissed();
    wasVisible.current = visible;
  }, [id, visible]);

  const onShow: ModalProps['onShow'] = (event) => {
    if (isStacked && hasTurn) onScreen.set(id, { around: around.id, hasCome: true });
    for (const turn of waiting) turn();
    void props.onShow?.(event);
  };
  if (!takesTurns) return { visible, inside, onShow, onDismiss: undefined };
  return {
    visible: hasTurn,
    inside,
    onShow,
    onDismiss: () => {
      noteGone(id);
      onDismiss?.();
    },
  };
}
