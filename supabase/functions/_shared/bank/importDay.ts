import { businessDayOf } from '../businessDay.ts';
import type { BankOwner } from './importService.ts';

/** The business's day of a booking. Banks that know only the day send it as midnight UTC. */
export function bookedOn(at: Date, owner: BankOwner): string {
  const isDayAlone = at.getTime() % 86_400_000 === 0;
  return isDayAlone ? at.toISOString().slice(0, 10) : businessDayOf(owner, at);
}
