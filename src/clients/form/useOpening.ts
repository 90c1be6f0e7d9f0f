import { useLayoutEffect, useState } from 'react';
import { generateLocalUuid } from '@/core/net';
import type { SavedClient } from '../types';

/** One opening of the client form. Work that began in one opening must not affect the next. */
export interface OpenedClientForm {
  /** A new client has its id from the start. */
  readonly clientId: string;
  /** The client that is being edited, including the changes saved so far. Null for a new client. */
  client: SavedClient | null;
  isOpen: boolean;
}

function open(clientToEdit?: SavedClient | null): OpenedClientForm {
  const client = clientToEdit?.id ? clientToEdit : null;
  return { clientId: client?.id ?? generateLocalUuid(), client, isOpen: false };
}

/** After closing, still returns the last `OpenedClientForm`: the form stays visible while it slides away. */
export function useOpening(isVisible: boolean, clientToEdit?: SavedClient | null): OpenedClientForm {
  const shownFor = isVisible ? (clientToEdit?.id ?? '') : null;
  const [last, setLast] = useState(() => ({ shownFor, opening: open(clientToEdit) }));
  if (last.shownFor !== shownFor)
    setLast({ shownFor, opening: isVisible ? open(clientToEdit) : last.opening });

  const { opening } = last;
  useLayoutEffect(() => {
    opening.isOpen = isVisible;
    return () => void (opening.isOpen = false);
  }, [opening, isVisible]);
  return opening;
}

/** State that begins anew with each opening. Updates from earlier ones do nothing. */
export function useOpeningState<State>(opening: OpenedClientForm, initial: () => State) {
  const [kept, setKept] = useState(() => ({ opening, state: initial() }));
  if (kept.opening !== opening) setKept({ opening, state: initial() });
  const update = (next: (state: State) => State) =>
    setKept((before) => (before.opening === opening ? { opening, state: next(before.state) } : before));
  return [kept.state, update] as const;
}
