export { firstNameOf } from '../../supabase/functions/_shared/names';

/** How the run calls a member: "Sam" of "Sam Reed", "Mia" of "Mia's Mowing", but all of "Crew 1". */
export const memberNameOf = (name?: string | null): string =>
  (name ?? '').trim().split(/(?:['’]s)?\s+(?!\d)/)[0]!;
