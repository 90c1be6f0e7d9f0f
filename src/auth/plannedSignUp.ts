import type { Routes } from '@/app/navigation/routes';

// An owner whose account was made in the wrong region signs up again in the right one. Signing out replaces all
// screens, so this file tells the sign-in screen to open the sign-up.

let waiting: Routes['SignUp'];

export const planSignUp = (owner: NonNullable<Routes['SignUp']>) => void (waiting = owner);

export function takePlannedSignUp(): Routes['SignUp'] {
  const owner = waiting;
  waiting = undefined;
  return owner;
}
