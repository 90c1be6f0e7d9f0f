// The rules for a team member's login. The app and the server both check them.

export const MIN_CREW_PASSWORD_LENGTH = 8;
/** The sign-in service takes no more. */
const MAX_CREW_PASSWORD_BYTES = 72;
/** Of a name, and of a team label. */
export const MAX_CREW_NAME_LENGTH = 80;

const utf8ByteLength = (text: string): number => new TextEncoder().encode(text).length;

export function crewPasswordProblem(password: unknown): 'missing' | 'too_short' | 'too_long' | null {
  if (typeof password !== 'string' || !password.trim()) return 'missing';
  if (Array.from(password).length < MIN_CREW_PASSWORD_LENGTH) return 'too_short';
  return utf8ByteLength(password) > MAX_CREW_PASSWORD_BYTES ? 'too_long' : null;
}

/** Ignores blanks around the name, as they aren't saved. */
export function crewNameProblem(name: string): 'missing' | 'too_long' | 'unsupported' | null {
  if (!name.trim()) return 'missing';
  if (name.trim().length > MAX_CREW_NAME_LENGTH) return 'too_long';
  return /[*%_?\p{Cc}\p{Cf}\p{Cs}]/u.test(name) ? 'unsupported' : null;
}

/** Why the server refuses to make or change a login. The app recognises these texts, and shows its own. */
export const CREW_REFUSALS = {
  nameLength: `Name must be 1 to ${MAX_CREW_NAME_LENGTH} characters`,
  nameCharacters: 'Name contains unsupported characters',
  nameTaken: 'A crew member with this name already exists in your business.',
  passwordMissing: 'Password is required',
  passwordTooShort: `Password must be at least ${MIN_CREW_PASSWORD_LENGTH} characters`,
  passwordTooLong: `Password must be at most ${MAX_CREW_PASSWORD_BYTES} bytes`,
  passwordWeak: 'weak_password',
  labelLength: `Team label must be at most ${MAX_CREW_NAME_LENGTH} characters`,
  notSignedIn: 'Not authenticated',
  notOwner: 'Admin access required',
  notTheirMember: 'Access denied',
  noInvitations: 'Email invitations are unavailable.',
  unknownRole: "Invalid account_role. Must be 'operator' or 'office'.",
  invalidRequest: 'Invalid request',
} as const;
