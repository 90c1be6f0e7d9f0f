import type { MileageContext } from './records';

export function roleNow(): MileageContext['role'] {
  throw new Error('not built yet');
}

/** Whether the member keeps the business's log. Crew only see what they drove. */
export const canManageMileage = ({ role }: Pick<MileageContext, 'role'>): boolean => role !== 'crew';

/** Throws when nobody is signed in, or the backend can't be reached. */
export async function loadMileageContext(): Promise<MileageContext> {
  throw new Error('not built yet');
}
