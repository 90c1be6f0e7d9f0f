import type { IconName } from '@/app/ui/Icon';
import { t, type TextKey } from '@/i18n/messages';

type Action = () => void;

/** A missing action is greyed or left out. */
export interface DayActions {
  onNotifyClients?: Action;
  onMoveDay?: Action;
  onChangeFrequency?: Action;
  onReorder?: Action;
  onOptimize?: Action;
  onReanchor?: Action;
  onGoToToday?: Action;
  onAssignJobs?: Action;
  onAddWorker?: Action;
}

export interface PlanDayRow {
  label: string;
  icon: IconName;
  hint?: string;
  /** Without an action, the row is greyed. */
  action?: Action;
}

/** `day` is the shown day in words. */
export function planDayRows(actions: DayActions, isToday: boolean, day: string): PlanDayRow[] {
  const always = (labelKey: TextKey, icon: IconName, action?: Action, hint?: string): PlanDayRow[] => [
    { label: t(labelKey), icon, action, hint },
  ];
  const ifOffered: typeof always = (labelKey, icon, action, hint) =>
    action ? always(labelKey, icon, action, hint) : [];
  const moveHint = isToday ? t('runHeader.bulkRescheduleToday') : t('runHeader.bulkRescheduleDay', { day });
  const { onMoveDay, onChangeFrequency } = actions;

  return [
    ifOffered('runHeader.notifyClients', 'notifications-outline', actions.onNotifyClients),
    always(
      'runHeader.bulkReschedule',
      'swap-horizontal-outline',
      onMoveDay,
      onMoveDay ? moveHint : t('runHeader.rescheduleNone'),
    ),
    ifOffered('changeFrequency.menuItem', 'repeat-outline', onChangeFrequency, t('changeFrequency.menuHint')),
    always('phase3.reorder', 'list-outline', actions.onReorder),
    ifOffered('phase3.optimize', 'sparkles-outline', actions.onOptimize),
    always('phase3.startNow', 'time-outline', isToday ? actions.onReanchor : undefined),
    ifOffered('runHeader.goToToday', 'calendar-outline', isToday ? undefined : actions.onGoToToday),
    ifOffered('assignJobs.menuItem', 'people-outline', actions.onAssignJobs),
    ifOffered('runHeader.addWorker', 'person-add-outline', actions.onAddWorker),
  ].flat();
}
