import { t } from '@/i18n/messages';
import { UNCHECKED_APPEND_SORT_ORDER } from '@/scheduling/runOrder';
import type { SlotOption } from '@/scheduling/slotOption';

/** The end of a day that can't be checked. */
export const uncheckedQuickAddSlot = (): SlotOption => ({
  key: 'unchecked-end',
  label: t('quickAdd.appendUnchecked'),
  window: t('quickAdd.timeToConfirm'),
  insertIndex: 0,
  sort_order: UNCHECKED_APPEND_SORT_ORDER,
  efficiency_score: 0,
  travel_minutes: 0,
  start_min: null,
  end_min: null,
  day_end_min: null,
  flags: ['manual', 'unchecked'],
});
