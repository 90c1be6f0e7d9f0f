import type { NotifyClient, NotifyVisit } from './types';

export interface NotifyLoad {
  visits: NotifyVisit[];
  clients: NotifyClient[];
  /** The visits that start ticked: the moved ones. */
  ticked: string[];
  /** Missing when it couldn't be read: the visits then have no arrival times. */
  profile?: {
    zone: string;
    businessName: string;
    /** The texts that the business has worded itself, by template. */
    savedTemplates: Record<string, string>;
  };
}

export interface NotifyQuery {
  businessId: string | null;
  clientsMode: boolean;
  /** The moved visits to tell of; without them the upcoming ones are listed. */
  jobIds?: readonly string[];
  /** The business's day. */
  today: string;
}

/** What the notify wizard lists. Throws when a list couldn't be read whole. */
export async function loadNotify(query: NotifyQuery): Promise<NotifyLoad> {
  throw new Error(`Not built yet: ${query.today}`);
}
