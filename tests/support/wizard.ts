import { vi } from 'vitest';
import { createWizardOpener, type OpenableWizard } from '@/booking/wizard';
import type { QuickAddProps, WizardState } from '@/booking/types';

/**
 * A booking wizard that is open and has loaded, but has no screen. `told` holds the caller's callbacks as spies.
 * `reopen()` hides the wizard, and returns a new one from the same modal.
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
