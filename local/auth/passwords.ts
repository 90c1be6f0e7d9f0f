import { compare, hash, truncates } from 'bcryptjs';
import type { RegionSetup } from '../region.ts';
import { AuthError } from './errors.ts';
import { authSetting } from './settings.ts';

const MIN_LENGTH = 6;

export function hashPassword(setup: RegionSetup, password: string): Promise<string> {
  if (password.length < MIN_LENGTH) {
    throw new AuthError(422, 'weak_password', `Password should be at least ${MIN_LENGTH} characters.`, {
      weak_password: { reasons: ['length'] },
    });
  }
  if (truncates(password)) {
    throw new AuthError(400, 'validation_failed', 'Password cannot be longer than 72 characters');
  }
  return hash(password, authSetting(setup, 'AUTH_PASSWORD_COST'));
}

/** Takes as long without a stored password as with one: the time must not tell who has an account. */
export async function isPassword(
  setup: RegionSetup,
  password: string,
  stored: string | null | undefined,
): Promise<boolean> {
  if (stored) return compare(password, stored);
  await hash(password, authSetting(setup, 'AUTH_PASSWORD_COST'));
  return false;
}
