import { useEffect } from 'react';
import type { Wizard } from '../types';
import { dropDraftOnClose } from './draftSaving';
import { startOpening, stopOpening } from './opening';

/** Runs the opening while the wizard is shown. A wizard that goes without being closed leaves its draft. */
export function useOpening(w: Wizard): void {
  const { visible } = w.props;
  useEffect(() => {
    if (!visible) return undefined;
    void startOpening(w);
    return () => {
      stopOpening(w);
      if (!w.props.visible) void dropDraftOnClose(w);
    };
  }, [w, visible]);
}
