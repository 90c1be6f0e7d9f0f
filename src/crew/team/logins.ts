import { callFunctionDirectly } from '@/core/backend/directCall';
import { getClient } from '@/core/backend/state';
import { readSession } from '@/core/offline/sender';

export interface NewMember {
  name: string;
  email: null;
  password: string;
  team_label: string | null;
  is_crew_account: true;
  color: string;
  account_role: 'operator' | 'office';
}

export interface Reply {
  isDone: boolean;
  status: number;
  body: unknown;
}

/** Makes the member's sign-in and membership. Throws when no answer came: then they may have been made. */
export async function createLogin(member: NewMember): Promise<Reply> {
  const session = await readSession(getClient());
  if (!session) throw new Error('Not authenticated');
  return call('create-operator', session.access_token, member);
}

/** Without a session, the backend's refusal tells the owner what to do. */
export async function resetPassword(crewMemberId: string, newPassword: string): Promise<Reply> {
  const session = await readSession(getClient());
  return call('reset-crew-password', session?.access_token ?? '', { crewMemberId, newPassword });
}

/** Calls the function without the backend client, which would give up early: the password may be set by then. */
async function call(name: string, token: string, body: object): Promise<Reply> {
  const response = await callFunctionDirectly(name, token, body);
  // A page that isn't JSON comes from something in between, and throws here, whatever its status.
  return { isDone: response.ok, status: response.status, body: await response.json() };
}
