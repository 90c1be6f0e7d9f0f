import type { RouteName, Routes } from '@/app/navigation/routes';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

type NeedsParams = { [Name in RouteName]: undefined extends Routes[Name] ? never : Name }[RouteName];

/** Read from the demo as the signed-in member. A new route that requires params won't compile until it is here. */
const REQUIRED: { [Name in NeedsParams]: () => Promise<Routes[Name]> } = {
  async ClientDetails() {
    // A client with finished work, so that the page has something to draw.
    const job = await dataOf(
      getClient()
        .from('jobs')
        .select('client_id')
        .eq('status', 'completed')
        .order('scheduled_date')
        .limit(1)
        .single(),
    );
    return { clientId: job.client_id! };
  },
};

export async function paramsFor(route: RouteName): Promise<object | undefined> {
  return route in REQUIRED ? REQUIRED[route as NeedsParams]() : undefined;
}
