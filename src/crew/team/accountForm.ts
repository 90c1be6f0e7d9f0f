import { messageOf } from '@/core/net';
import { isRecord } from '@/core/json';
import type { TextKey } from '@/i18n/messages';
import {
  CREW_REFUSALS,
  crewNameProblem,
  crewPasswordProblem,
  MAX_CREW_NAME_LENGTH,
  MIN_CREW_PASSWORD_LENGTH,
} from '../../../supabase/functions/_shared/crew/accountRules';

/** A problem with adding a member, and the field that shows it. "form" stands for the whole form. */
export interface FormIssue {
  field: 'name' | 'password' | 'teamLabel' | 'form';
  key: TextKey;
  vars?: { min: number };
}

const NAME_PROBLEMS = {
  missing: { field: 'name', key: 'team.nameRequired' },
  too_long: { field: 'name', key: 'team.nameMaxLength' },
  unsupported: { field: 'name', key: 'team.nameUnsupportedCharacters' },
} satisfies Record<string, FormIssue>;

const PASSWORD_PROBLEMS = {
  missing: { field: 'password', key: 'team.passwordRequiredHint' },
  too_short: { field: 'password', key: 'team.passwordTooShort', vars: { min: MIN_CREW_PASSWORD_LENGTH } },
  too_long: { field: 'password', key: 'team.passwordTooLong' },
} satisfies Record<string, FormIssue>;

const LABEL_TOO_LONG: FormIssue = { field: 'teamLabel', key: 'team.labelMaxLength' };

export function passwordIssue(password: string): FormIssue | null {
  const problem = crewPasswordProblem(password);
  return problem && PASSWORD_PROBLEMS[problem];
}

/** The first thing that is wrong. Pass `teamLabel` trimmed, and the others as typed. */
export function validateCreateOperatorForm(
  name: string,
  password: string,
  teamLabel: string,
): FormIssue | null {
  const nameProblem = crewNameProblem(name);
  if (nameProblem) return NAME_PROBLEMS[nameProblem];
  return passwordIssue(password) ?? (teamLabel.length > MAX_CREW_NAME_LENGTH ? LABEL_TOO_LONG : null);
}

const NAME_TAKEN: FormIssue = { field: 'name', key: 'team.nameAlreadyExists' };
const SESSION_EXPIRED: FormIssue = { field: 'form', key: 'team.addMemberSessionExpired' };
const OWNER_ONLY: FormIssue = { field: 'form', key: 'team.addMemberAdminRequired' };
const INVALID_REQUEST: FormIssue = { field: 'form', key: 'team.addMemberInvalidRequest' };

const REFUSALS = new Map<unknown, FormIssue>([
  [CREW_REFUSALS.nameLength, NAME_PROBLEMS.too_long],
  [CREW_REFUSALS.nameCharacters, NAME_PROBLEMS.unsupported],
  [CREW_REFUSALS.nameTaken, NAME_TAKEN],
  [CREW_REFUSALS.passwordMissing, PASSWORD_PROBLEMS.missing],
  [CREW_REFUSALS.passwordTooShort, PASSWORD_PROBLEMS.too_short],
  [CREW_REFUSALS.passwordTooLong, PASSWORD_PROBLEMS.too_long],
  [CREW_REFUSALS.passwordWeak, { field: 'password', key: 'auth.passwordWeak' }],
  [CREW_REFUSALS.labelLength, LABEL_TOO_LONG],
  ['Missing authorization', SESSION_EXPIRED],
  [CREW_REFUSALS.notSignedIn, SESSION_EXPIRED],
  [CREW_REFUSALS.notOwner, OWNER_ONLY],
  [CREW_REFUSALS.noInvitations, { field: 'form', key: 'team.emailInvitationsUnavailable' }],
  [CREW_REFUSALS.unknownRole, INVALID_REQUEST],
  [CREW_REFUSALS.invalidRequest, INVALID_REQUEST],
]);

const BY_STATUS = new Map<number | undefined, FormIssue>([
  [401, SESSION_EXPIRED],
  [403, OWNER_ONLY],
  [409, NAME_TAKEN],
]);

/**
 * The message for the owner if adding a member has failed, or may have failed. `failure` is the server's answer or a
 * thrown error.
 */
export function mapCreateOperatorError(failure: unknown, status?: number): FormIssue {
  return (
    REFUSALS.get(reasonIn(failure)) ??
    // For any other status, the text says that the member may have been added.
    BY_STATUS.get(status) ?? { field: 'form', key: 'team.addMemberFailedRetry' }
  );
}

function reasonIn(failure: unknown): unknown {
  if (failure instanceof Error) return messageOf(failure);
  return isRecord(failure) ? (failure.code ?? failure.error) : failure;
}
