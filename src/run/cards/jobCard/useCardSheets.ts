import { useState } from 'react';
import { useOptionsRequest } from '../useOptionsRequest';
import type { Card } from './card';

export type SheetName =
  | 'options'
  | 'skip'
  | 'lock'
  | 'text'
  | 'email'
  | 'onMyWay'
  | 'note'
  | 'photos'
  | 'camera';

/** A card shows at most one sheet. */
export interface CardSheets {
  shown: SheetName | null;
  show: (sheet: SheetName) => void;
  hide: () => void;
  /** What a tap on the card does. */
  openMenu: () => void;
}

export function useCardSheets(card: Card): CardSheets {
  const { crew, closed, onOpenMenu, openOptionsRequest: request, onOptionsOpened } = card;
  const [shown, show] = useState<SheetName | null>(null);
  useOptionsRequest(request, () => show('options'), onOptionsOpened);

  return {
    shown,
    show,
    hide: () => show(null),
    openMenu: () => (closed && !crew && onOpenMenu ? onOpenMenu() : show('options')),
  };
}
