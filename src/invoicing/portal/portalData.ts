import { MOST_OPENED, openedLinks } from '@/app/site/openedLinks';
import { callPublicFunction } from '@/app/site/siteData';
import { askAllRegions, sessionHeaders } from '@/app/site/siteSession';
import { getLanguage } from '@/i18n/messages';
import type {
  PortalBusiness,
  PortalReadAnswer,
  PortalRefusal,
  PortalRequest,
  PortalSetUpAnswer,
  PortalStopAnswer,
} from '../../../supabase/functions/client-portal/wire';

export interface FoundBusiness extends PortalBusiness {
  /** The backend that has the business. */
  backendUrl: string;
}

const call = <Answer>(session: string, backendUrl: string, request: PortalRequest) =>
  callPublicFunction<Answer | PortalRefusal>(backendUrl, 'client-portal', request, sessionHeaders(session));

/** Some mail and chat programs damage the token in a link. The backend may refuse a request with a damaged token. */
const isToken = (text: string) => /^[\w-]{1,100}$/.test(text);

/** Null when the client has to sign in again. */
export async function fetchPortal(session: string) {
  const opened = (await openedLinks()).filter(isToken).slice(0, MOST_OPENED);
  const request = { action: 'read', language: getLanguage(), opened } as const;
  const found = await askAllRegions<PortalReadAnswer>((backendUrl) =>
    call<PortalReadAnswer>(session, backendUrl, request),
  );
  if (!found) return null;
  const businesses = found.answers.flatMap(({ businesses, backendUrl }) =>
    businesses.map((business): FoundBusiness => ({ ...business, backendUrl })),
  );
  // The client may be in the region whose data is missing.
  const { isPartial, isUnjoined } = found;
  if (!businesses.length && isPartial) {
    if (isUnjoined) return null;
    throw new Error('A region is missing');
  }
  return { email: found.answers[0]!.email, businesses, isPartial, isUnjoined };
}

export const stopAutopay = (session: string, { backendUrl }: FoundBusiness, clientId: string) =>
  call<PortalStopAnswer>(session, backendUrl, { action: 'stop', clientId });

export const requestAutopaySetupPage = (session: string, { backendUrl }: FoundBusiness, clientId: string) =>
  call<PortalSetUpAnswer>(session, backendUrl, { action: 'set_up', clientId });
