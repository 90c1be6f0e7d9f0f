import { useEffect, useEffectEvent, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { useHasLoadedJobs } from '../useHasLoadedJobs';
import { type AssignDay, loadAssignDay, type KnownJobWindow } from './assignDay';

import { assignPeople } from './people';
import { planAssign } from './planAssign';
import { assignmentPushes } from './pushes';
import type { AssignAction, AssignPerson, Worker } from './types';
import { useAssignChoices } from './useAssignChoices';
import { useExecuteAssign } from './useExecuteAssign';

interface Options {
  visible: boolean;
  date: string;
  seeds: readonly KnownJobWindow[];
  /** The caller is still loading `seeds`. */
  isReading?: boolean;
  /** Whose jobs are ticked at the start. */
  fromWorker?: Worker;
  /** The business's id. */
  ownerId: string;
  fallbackNames: ReadonlyMap<string, string>;
  fallbackCrewIds: Iterable<string>;
  /** Called after a confirm or an undo that changed at least one job. */
  onSuccess: () => void;
}

const NO_DAY: AssignDay = { jobs: [], directory: null, onSite: new Set() };

export type AssignJobsFlowState = ReturnType<typeof useAssignJobsFlow>;

/** Each opening loads the day's jobs anew and starts over. */
export function useAssignJobsFlow(options: Options) {
  const { visible, date, seeds, fromWorker, ownerId, fallbackNames, fallbackCrewIds, onSuccess } = options;
  const [opening, setOpening] = useState({ visible: false, number: 0 });
  const hasJobs = useHasLoadedJobs(visible, options.isReading);
  const load = useStableCallback(async () => (hasJobs ? loadAssignDay(date, seeds) : undefined));
  const { data: day, failure, reload } = useLoad(load, [load, opening.number, visible && !hasJobs]);
  const { jobs, directory, onSite } = day ?? NO_DAY;
  const { chosen, restart, ...choices } = useAssignChoices(jobs, fromWorker);
  const { action } = choices;

  const viewerId = getCachedUserId();
  const memberOf = (id: string) => directory?.find(({ user_id }) => user_id === id);
  const realNameOf = (id: string) => memberOf(id)?.display_name || fallbackNames.get(id) || null;
  const colorOf = (id: string) => memberOf(id)?.color ?? null;
  const nameOf = (id: string): string =>
    id === ownerId && id === viewerId
      ? t('assignJobs.me')
      : (realNameOf(id) ?? t('runHeader.awWorkerFallback'));

  const openingPerson = fromWorker?.id ? { ...fromWorker, color: colorOf(fromWorker.id), me: false } : null;
  const person = action === 'takeOff' ? openingPerson : chosen;
  const plan = planAssign(action, choices.tickedJobs, person, nameOf, onSite);
  const context = {
    ownerId,
    actorId: viewerId,
    date,
    movedToName: action === 'give' && person?.id ? realNameOf(person.id) : null,
    inactiveIds: directory?.filter(({ is_active }) => !is_active).map(({ user_id }) => user_id) ?? [],
  };
  const { clearError, forget, ...run } = useExecuteAssign({
    action,
    plan,
    context,
    onDone: () => choices.goStep(3),
    onSuccess,
  });

  if (visible !== opening.visible) {
    setOpening({ visible, number: opening.number + Number(visible) });
    if (visible) {
      restart();
      forget();
    }
  }
  const logOpening = useEffectEvent(() => logger.view('assign_jobs', { fromWorker: !!fromWorker }));
  useEffect(() => {
    if (!visible) return undefined;
    logOpening();
    return () => logger.viewEnd('assign_jobs');
  }, [visible]);

  return {
    ...choices,
    ...run,
    jobs,
    onSite,
    loading: !day && !failure,
    loadFailed: !day && !!failure,
    reload,
    people: assignPeople(directory, fallbackNames, fallbackCrewIds, ownerId, viewerId),
    nameOf,
    colorOf,
    person,
    plan,
    readyToAssign: action === 'removeHelper' || !!person,
    toBeNotified: assignmentPushes(plan.changes, context),
    chooseAction(next: AssignAction): void {
      clearError();
      choices.chooseAction(next);
    },
    choosePerson(next: AssignPerson): void {
      clearError();
      choices.choosePerson(next);
    },
  };
}
