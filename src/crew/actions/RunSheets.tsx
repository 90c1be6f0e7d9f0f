import type { CrewActions } from './useCrewActions';

/** What the actions ask and edit. */
export const RunSheets = (_props: { actions: CrewActions }) => null;
