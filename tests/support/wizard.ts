import { vi } from 'vitest';
import { createWizardOpener, type OpenableWizard } from '@/booking/wizard';
import type { QuickAddProps, WizardState } from '@/booking/types';

/**
 * An open wizard without a screen, its records read. `told` holds the caller's callbacks as spies, `hide()` closes
 * it, and `reopen()` closes it and gives the same modal's next opening.
 */
export function aWizard(state: Partial<WizardState> = {}, props: Partial<QuickAddProps> = {}) {
  const told = { onClose: vi.fn(), onSuccess: vi.fn(), onJobBooked: vi.fn(), onBushJobSaved: vi.fn() };
  const nextOpening = createWizardOpener();

  function open(mode: Partial<QuickAddProps>): OpenableWizard {
    const opening = nextOpening({ visible: true, ...told, ...mode });
    opening.show();
    return opening;
  }

  const w = open(props);
  w.store.set({ recoveryLoad: 'ready', crewReady: true, ...state });
  return Object.assign(w, {
    told,
    reopen(mode: Partial<QuickAddProps> = {}): OpenableWizard {
      w.hide();
      return open(mode);
    },
  });
}
