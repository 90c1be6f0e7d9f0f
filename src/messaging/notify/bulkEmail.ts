import { functionRefusalOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { MOST_IN_BATCH } from '../../../supabase/functions/_shared/mail/wire';
import { recordQueuedEmail } from './deviceHistory';
import { queueBulkEmail } from './notifyData';

/** The result of sending one message to many clients. */
export interface OwnWordsSent {
  /** Doesn't include `waiting`. */
  queued: number;
  /** Clients who got this very message within 12 hours, or for whom it is still queued. It isn't queued again. */
  repeated: number;
  /** Mails that wait, as the business has reached a daily limit. */
  waiting: number;
  /** Of the `repeated`, those whose earlier mail still waits. */
  waitingBefore: number;
  goesOnAt: string | null;
  mostADay: number;
  /** Clients who have unsubscribed, or have no e-mail address. */
  leftOutIds: string[];
  /** Clients whose batch the server refused. */
  refusedIds: string[];
  /** Clients whose batch got no answer: it may have been queued. */
  unknownIds: string[];
}

/** Queues the same e-mail for each client. A batch that fails doesn't stop the next. */
export async function queueForAll(
  clientIds: readonly string[],
  message: string,
  isAboutVisits = false,
): Promise<OwnWordsSent> {
  const result: OwnWordsSent = {
    queued: 0,
    repeated: 0,
    waiting: 0,
    waitingBefore: 0,
    goesOnAt: null,
    mostADay: 0,
    leftOutIds: [],
    refusedIds: [],
    unknownIds: [],
  };
  for (const ids of piecesOf(clientIds, MOST_IN_BATCH)) {
    try {
      const { sent, repeated, leftOut, waiting, waitingBefore, goesOnAt, mostADay } = await queueBulkEmail({
        clientIds: ids,
        message: message.trim(),
        isAboutVisits,
      });
      result.queued += sent - repeated.length - waiting;
      result.repeated += repeated.length;
      result.waiting += waiting;
      result.waitingBefore += waitingBefore;
      result.goesOnAt ??= goesOnAt;
      result.mostADay = mostADay;
      result.leftOutIds.push(...leftOut);
      const others = new Set([...repeated, ...leftOut]);
      await Promise.all(ids.filter((id) => !others.has(id)).map(recordQueuedEmail));
    } catch (failure) {
      result[functionRefusalOf(failure) ? 'refusedIds' : 'unknownIds'].push(...ids);
    }
  }
  return result;
}

/** The clients who may not have got the message. */
export const unsentIds = ({ refusedIds, unknownIds }: OwnWordsSent): string[] => [
  ...refusedIds,
  ...unknownIds,
];

/** Sends the message again to the `unsentIds`. The server skips clients who have it. */
export async function queueForUnsent(before: OwnWordsSent, message: string): Promise<OwnWordsSent> {
  const again = await queueForAll(unsentIds(before), message);
  return {
    ...again,
    queued: before.queued + again.queued + again.repeated - again.waitingBefore,
    repeated: before.repeated,
    waiting: before.waiting + again.waiting + again.waitingBefore,
    waitingBefore: before.waitingBefore,
    goesOnAt: before.goesOnAt ?? again.goesOnAt,
    mostADay: again.mostADay || before.mostADay,
    leftOutIds: [...before.leftOutIds, ...again.leftOutIds],
  };
}
