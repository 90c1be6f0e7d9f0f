import { firstNameOf } from '../../supabase/functions/_shared/names';

export { firstNameOf };

/**
 * A member's short name: "Sam" for "Sam Reed", but "Crew 1" in full. Owners without a name go by their business: "Mia"
 * for "Mia's Mowing", but "The Lawn Guys" in full.
 */
export function shortMemberName(name?: string | null): string {
  const whole = (name ?? '').trim();
  return /^\S+ \d+/.exec(whole)?.[0] ?? (firstNameOf(whole) || whole).replace(/['’]s .*/, '');
}
