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

/** Creates the member's sign-in and membership. Throws if no answer comes: the backend may still have created them. */
export async function createMember(member: NewMember): Promise<Reply> {
  const session = await readSession(getClient());
  if (!session) throw new Error('Not authenticated');
  return call('create-operator', session.access_token, member);
}

/** Asks even without a session, as the backend's refusal tells the owner what to do. */
export async function resetMemberPassword(crewMemberId: string, newPassword: string): Promise<Reply> {
  const session = await readSession(getClient());
  return call('reset-crew-password', session?.access_token ?? '', { crewMemberId, newPassword });
}

/** Doesn't use the backend client, which would give up while the function is still at work. */
async function call(name: string, token: string, body: object): Promise<Reply> {
  const response = await callFunctionDirectly(name, token, body);
  // An answer that isn't JSON comes from a proxy, not from the function, and throws here.
  return { isDone: response.ok, status: response.status, body: await response.json() };
}
