import type { CrewActions } from './useCrewActions';

/** Above the list: reordering and skipping what is left of the run, and the tip on tracked times. */
export const RunTools = (_props: { actions: CrewActions }) => null;
