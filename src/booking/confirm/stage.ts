import { t, type TextKey } from '@/i18n/messages';
import type { Wizard } from '../types';

/** "stop" ends the confirm: the stage has told the owner why, or has finished the booking. */
export type Verdict = 'go on' | 'stop';

/** Stops with a message inside the step. */
export function stopWith(w: Wizard, key: TextKey, params?: Record<string, string>): 'stop' {
  w.store.set({ stepMessage: t(key, params) });
  return 'stop';
}
