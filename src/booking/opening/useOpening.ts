import { useEffect } from 'react';
import type { Wizard } from '../types';
import { dropDraftOnClose } from './draftSaving';
import { startOpening, stopOpening } from './opening';

/** For a view that is mounted while the wizard is open. If the screen unmounts an open wizard, the draft stays. */
export function useOpening(w: Wizard): void {
  useEffect(() => {
    void startOpening(w);
    return () => {
      stopOpening(w);
      if (!w.props.visible) void dropDraftOnClose(w);
    };
  }, [w]);
}
