import { firstNameOf } from '../../supabase/functions/_shared/names';

export { firstNameOf };

/**
 * How the run calls a member: "Sam" of "Sam Reed", but all of "Crew 1". Owners who have given no name go by their
 * business: "Mia" of "Mia's Mowing", and all of "The Lawn Guys".
 */
export function memberNameOf(name?: string | null): string {
  const whole = (name ?? '').trim();
  return /^\S+ \d+/.exec(whole)?.[0] ?? (firstNameOf(whole) || whole).replace(/['’]s .*/, '');
}
