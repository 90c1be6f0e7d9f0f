import { t } from '@/i18n/messages';
import { clockTime } from '@/i18n/dates';
import { scheduleWarning } from '@/run/cards/cardStatus';
import type { SlotOption } from '@/scheduling/slotOption';

/** The texts of a slot's card. What doesn't apply is empty. */
export function slotTexts(slot: SlotOption, isSuggested: boolean) {
  const { fixed_start_time: pin, flags, travel_minutes: mins } = slot;
  const kind = !flags.includes('manual') ? 'timed' : flags.includes('unchecked') ? 'unchecked' : 'manual';
  return {
    heading: headingOf(slot),
    badge: isSuggested ? t(BADGES[kind]) : '',
    // A locked time is no estimate.
    window: pin ? slot.window.replace(/^~\s*/, '') : slot.window,
    locked: pin ? t('manualTime.lockedAt', { time: clockTime(pin) }) : '',
    warnings: warningsOf(slot),
    placement: kind === 'timed' ? '' : t(PLACEMENTS[kind]),
    travel: mins > 0 ? t('quickAdd.travel', { mins }) : '',
  };
}

/** The way to the job and the way on can have the same warning. It is shown once. */
function warningsOf({ diagnostics }: SlotOption): { text: string; isConflict: boolean }[] {
  const found = (diagnostics ?? []).map(
    (each) => [scheduleWarning(each), each.code !== 'travel_unknown'] as const,
  );
  return [...new Map(found)].map(([text, isConflict]) => ({ text, isConflict }));
}

const BADGES = {
  timed: 'quickAdd.suggestedSlot',
  unchecked: 'quickAdd.uncheckedSlotTag',
  manual: 'quickAdd.outsideDaySlotTag',
} as const;

const PLACEMENTS = { unchecked: 'quickAdd.uncheckedPlacement', manual: 'quickAdd.manualPlacement' } as const;

function headingOf({ beforeAnchor, afterAnchor, label }: SlotOption): string {
  const anchor = beforeAnchor ?? afterAnchor;
  if (!anchor) return label;
  return t(beforeAnchor ? 'manualTime.before' : 'manualTime.after', {
    name: anchor.name,
    time: clockTime(anchor.time),
  });
}
