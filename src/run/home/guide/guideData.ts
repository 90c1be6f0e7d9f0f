import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

/** Null when the client was archived or deleted since the guide last saw them. */
export const fetchGuideClient = (businessId: string, clientId: string) =>
  dataOf(
    getClient()
      .from('clients')
      .select('*')
      .eq('id', clientId)
      .eq('user_id', businessId)
      .not('archived', 'is', true)
      .maybeSingle(),
    8000,
  );

export type GuideClient = NonNullable<Awaited<ReturnType<typeof fetchGuideClient>>>;
