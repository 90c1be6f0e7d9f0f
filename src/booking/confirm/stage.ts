import { t, type TextKey } from '@/i18n/messages';
import type { Wizard } from '../types';

/** "stop" ends the confirm without another message. */
export type Verdict = 'go on' | 'stop';

export function stopWith(w: Wizard, key: TextKey, params?: Record<string, string>): 'stop' {
  w.store.set({ stepMessage: t(key, params) });
  return 'stop';
}
