import { Loading } from '@/app/ui/Loading';
import { fetchDayContext } from '../day/dayContext';
import { bookingLocation, crewOptions, fixedStartTime, firstVisitMinutes, lockedDate } from '../derived';
import { chooseCrew, chooseDate, goBack, goNext } from '../moves';
import { StepCrew } from '../steps/crew/StepCrew';
import { StepDate } from '../steps/date/StepDate';
import type { DaySearch } from '../steps/workload/jobToPlace';
import { useWizardState } from '../store';
import type { Wizard } from '../types';

function daySearchOf(w: Wizard): DaySearch {
  const { client, homePos, routeDirection, dayStart } = w.store.get();
  return {
    clientId: client?.id,
    clientLocation: client && { ...bookingLocation(w), preferred_day_of_week: client.preferred_day_of_week },
    duration: firstVisitMinutes(w),
    homePos,
    routeDirection,
    jobId: w.props.jobToReschedule?.id,
    dayStartTime: dayStart,
  };
}

export function CrewScreen({ w }: { w: Wizard }) {
  const { assignedTo, crewReady } = useWizardState(w);
  if (!crewReady) return <Loading />;
  return (
    <StepCrew
      {...daySearchOf(w)}
      operators={crewOptions(w)}
      selectedCrewId={assignedTo}
      onSelect={(userId, bestDay) => chooseCrew(w, userId, bestDay)}
      onNext={() => goNext(w)}
      onBack={() => goBack(w)}
    />
  );
}

export function DateScreen({ w }: { w: Wizard }) {
  const state = useWizardState(w);
  const member = crewOptions(w).find(({ userId }) => userId === state.assignedTo);
  return (
    <StepDate
      {...daySearchOf(w)}
      date={state.date}
      lockedDate={lockedDate(w)}
      setDate={(date) => chooseDate(w, date)}
      fixedStartTime={fixedStartTime(w)}
      operators={member && [member]}
      existingJobs={state.existingJobs}
      loadingSchedule={!state.dayReady}
      scheduleError={state.scheduleUnavailable}
      onRetrySchedule={() => fetchDayContext(w)}
      onNext={() => goNext(w)}
      onBack={() => goBack(w)}
    />
  );
}
