import type { Routes } from '@/app/navigation/routes';

// An owner whose account was made in the wrong region joins anew in the right one. Signing out replaces all screens,
// so the sign-in screen asks here whether it leads on to the sign-up.

let waiting: Routes['SignUp'];

export const joinAgainAs = (owner: NonNullable<Routes['SignUp']>) => void (waiting = owner);

/** Who joins again, told once. */
export function takeJoinAgain(): Routes['SignUp'] {
  const owner = waiting;
  waiting = undefined;
  return owner;
}
