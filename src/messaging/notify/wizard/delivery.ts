import type { Temporal } from 'temporal-polyfill';
import { summarizePlans } from '../sendLater';
import type { Channel, NotifyClient, NotifyVisit } from '../types';
import { canEmail, canEmailKind, emailOffered, firstPerClient, planVisits, reachFor } from '../visitRules';
import type { NotifyWizard } from './useNotifyWizard';

type Chosen = Pick<
  NotifyWizard,
  | 'clientsMode'
  | 'visits'
  | 'clients'
  | 'kind'
  | 'choice'
  | 'picked'
  | 'channel'
  | 'serverTemplate'
  | 'smsStatus'
>;

export type Delivery = ReturnType<typeof deliveryOf>;

/** Whom the message reaches by which channel, and when. `now` is in the business's zone. */
export function deliveryOf(chosen: Chosen, now: Temporal.ZonedDateTime) {
  const { clientsMode, visits, clients, kind, choice, picked, channel, serverTemplate, smsStatus } = chosen;
  const plans = planVisits(visits, kind, choice, choice === 'pick' ? picked : null, now.timeZoneId, now);
  const refused = new Set(plans.flatMap((plan) => ('refused' in plan ? plan.jobId : [])));
  const kept = visits.filter(({ jobId }) => !refused.has(jobId));
  const summary = summarizePlans(plans);

  const visitsToTell = kind === 'own' ? firstPerClient(kept) : kept;
  const pool: readonly (NotifyVisit | NotifyClient)[] = clientsMode ? clients : visitsToTell;
  const reach = {
    sms: reachFor(pool, 'sms', kind),
    email: reachFor(pool, 'email', kind),
    both: reachFor(pool, 'both', kind),
  };
  // The phone can't schedule texts.
  const canTextsGo = !!serverTemplate || !summary.firstLater;
  const offers = {
    sms: reach.sms.reached > 0 && canTextsGo,
    email: reach.email.reached > 0 && emailOffered(kind),
  };
  const uses = (way: Exclude<Channel, 'both'>) => channel === way || channel === 'both';
  const textCount = uses('sms') ? reach.sms.reached : 0;
  const isUnsubscribed = (one: NotifyVisit | NotifyClient) =>
    uses('email') && canEmail(one) && !canEmailKind(one, kind);
  const others = pool.filter((one) => !isUnsubscribed(one));

  return {
    plans: summary,
    /** The visits for which the chosen time is impossible. */
    leftOut: visits.filter(({ jobId }) => refused.has(jobId)),
    /** Clients who would get the e-mail if they hadn't unsubscribed. */
    unsubscribed: pool.filter(isUnsubscribed),
    /** The names of clients whom the message doesn't reach, except those in `leftOut` and `unsubscribed`. */
    missing: channel ? reachFor(others, channel, kind).missing : [],
    poolSize: pool.length,
    reach,
    canTextsGo,
    offers: { ...offers, both: offers.sms && offers.email },
    textCount,
    emailCount: uses('email') && emailOffered(kind) ? reach.email.reached : 0,
    isShortOfCredits: !!serverTemplate && textCount > (smsStatus?.usage.left ?? 0),
  };
}
