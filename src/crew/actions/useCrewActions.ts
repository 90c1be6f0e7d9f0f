import type { JobCardCallbacks } from '@/run/cards/jobCard/types';
import type { TimerStep } from '@/timer/steps';
import type { CrewJobRow } from '../run/crewJob';
import type { CrewDay } from '../run/crewStore';

/** What a crew member can do with the jobs of their run. `RunTools` and `RunSheets` draw the rest of it. */
export interface CrewActions {
  day: CrewDay;
  /** The same for the same job, so that its card isn't drawn again. */
  callbacksOf: (job: CrewJobRow) => JobCardCallbacks;
  /** Throws when the job isn't listed, so that the step is planned again later. */
  writeTimerStep: (step: TimerStep) => Promise<void>;
  /** Only shows them: whoever planned the steps has written them. */
  applyStepsLocally: (steps: TimerStep[]) => void;
}

export function useCrewActions(_day: CrewDay): CrewActions {
  throw new Error('not built yet');
}
