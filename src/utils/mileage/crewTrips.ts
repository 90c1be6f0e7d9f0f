/** Whether the signed-in crew member has driven trips of the business. No trips are recorded yet. */
export const crewHasTrips = async (): Promise<boolean> => false;
