import { useState } from 'react';
import { openingTicks } from './people';
import type { AssignAction, AssignPerson, ListedJob, Worker } from './types';

/** The steps: which jobs, who, review, result. */
export type AssignStep = 0 | 1 | 2 | 3;

interface Choices {
  step: AssignStep;
  /** The last step that the chips can open. */
  furthest: number;
  /** Null until the user ticks or unticks a job. */
  ticks: ReadonlySet<string> | null;
  action: AssignAction;
  chosen: AssignPerson | null;
}

const START: Choices = { step: 0, furthest: 0, ticks: null, action: 'give', chosen: null };

function actionsFor(ticked: readonly ListedJob[], fromWorker?: Worker): AssignAction[] {
  const actions: AssignAction[] = ['give', 'addHelper'];
  if (ticked.some((job) => job.helper_id)) actions.push('removeHelper');
  if (fromWorker?.id) actions.push('takeOff');
  return actions;
}

const atStep = (choices: Choices, step: AssignStep): Choices => ({
  ...choices,
  step,
  furthest: step < 3 ? Math.max(choices.furthest, step) : choices.furthest,
});

/** After a change the review has to be reached again. */
const unreviewed = (choices: Choices): Choices => ({ ...choices, furthest: Math.min(choices.furthest, 1) });

export function useAssignChoices(jobs: readonly ListedJob[], fromWorker?: Worker) {
  const [{ ticks, ...choices }, setChoices] = useState(START);
  const ticked = ticks ?? openingTicks(jobs, fromWorker?.id);
  const among = (ids: ReadonlySet<string>) => jobs.filter(({ id }) => ids.has(id));
  const tickedJobs = among(ticked);
  const allTicked = jobs.length > 0 && tickedJobs.length === jobs.length;

  const changeTicks = (change: (before: ReadonlySet<string>) => string[]) =>
    setChoices((before) => {
      const next = new Set(change(before.ticks ?? ticked));
      const isOffered = actionsFor(among(next), fromWorker).includes(before.action);
      return { ...unreviewed(before), ticks: next, ...(!isOffered && { action: 'give', chosen: null }) };
    });

  return {
    ...choices,
    ticked,
    tickedJobs,
    allTicked,
    actions: actionsFor(tickedJobs, fromWorker),
    restart: () => setChoices(START),
    goStep: (step: AssignStep) => setChoices((before) => atStep(before, step)),
    toggle: (id: string) =>
      changeTicks((before) =>
        before.has(id) ? [...before].filter((other) => other !== id) : [...before, id],
      ),
    toggleAll: () => changeTicks(() => (allTicked ? [] : jobs.map(({ id }) => id))),
    chooseAction: (action: AssignAction) =>
      setChoices((before) => {
        const next = { ...unreviewed(before), action, chosen: null };
        return action === 'removeHelper' || action === 'takeOff' ? atStep(next, 2) : next;
      }),
    choosePerson: (chosen: AssignPerson) => setChoices((before) => atStep({ ...before, chosen }, 2)),
  };
}
