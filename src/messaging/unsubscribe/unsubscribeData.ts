import { callPublicFunction, findInRegions } from '@/app/site/siteData';
import type { UnsubscribeAnswer, UnsubscribeRequest } from '../../../supabase/functions/unsubscribe/wire';

type Link = NonNullable<UnsubscribeAnswer['found']> & {
  /** The backend of the region that knows the link. */
  backendUrl: string;
};

async function call(backendUrl: string, request: UnsubscribeRequest): Promise<Link | null> {
  const answer = await callPublicFunction<UnsubscribeAnswer>(backendUrl, 'unsubscribe', request);
  return answer.found && { ...answer.found, backendUrl };
}

/** Null for a link that leads to no business, or to one that was deleted. */
export const findLink = (token: string): Promise<Link | null> =>
  findInRegions((backendUrl) => call(backendUrl, { action: 'read', token }));

export const setUnsubscribed = ({ backendUrl }: Link, token: string, isUnsubscribed: boolean) =>
  call(backendUrl, { action: isUnsubscribed ? 'stop' : 'start', token });
