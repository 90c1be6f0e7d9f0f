import { pause } from '../net';

// At a start, several parts of the app ask for the same rows within seconds. This file tells them when an earlier
// answer is fresh enough, and lets less urgent loads wait.

const FRESH_MS = 30_000;

/**
 * POST and PATCH requests that don't count as writes, as they change nothing on the home screen or in the bell. If they
 * counted, those at the app's start would cause a second load of the same data, and `whenWritesAnswered` would wait for
 * those that take minutes.
 *
 * `profiles` is listed, as each start writes the phone's language there. After other changes of a profile, and after
 * `sms-send`, the screens reload by themselves.
 */
const HARMLESS = new RegExp(
  '^(rpc/get_\\w+|rpc/\\w+_count|rpc/hours_accepted_breaks|rpc/jobs_to_invoice|rpc/overdue_invoices' +
    '|profiles|orvane-weights|sms-sender-setup|sms-send|support-chat|send-push-notification' +
    '|road-distances|mileage-distances|find-places|help-assistant|extract-receipt|reconcile-statement|model-consent)$',
);

let doubts = 0;

/**
 * Call when a load begins. Returns a function that tells whether the load is still fresh: it began moments ago, and
 * since then this phone has sent no write, and no read has failed.
 */
export function trackFreshness(): () => boolean {
  const [beganAt, doubtsThen] = [Date.now(), doubts];
  return () => doubts === doubtsThen && Math.abs(Date.now() - beganAt) < FRESH_MS;
}

let underWay = 0;
let writesUnderWay = 0;

const LOOK_EVERY_MS = 200;
const LONGEST_WAIT_MS = 10_000;

async function waitWhile(isBusy: () => boolean): Promise<void> {
  for (let waited = 0; isBusy() && waited < LONGEST_WAIT_MS; waited += LOOK_EVERY_MS) {
    await pause(LOOK_EVERY_MS);
  }
}

/** Resolves when no request is running, or after ten seconds. On a slow line, each request delays the next. */
export async function whenNoRequestRuns(): Promise<void> {
  await pause(LOOK_EVERY_MS); // components that mount with the caller send their requests first
  await waitWhile(() => underWay > 0);
}

/**
 * Resolves when all this phone's writes are answered, or after ten seconds. Data that is loaded before that may lack
 * the last write.
 */
export const whenWritesAnswered = (): Promise<void> => waitWhile(() => writesUnderWay > 0);

/** For `requests.ts`. Call the returned function when the request has ended. */
export function noteRequest(method: string, target: string, url: string): (isOk: boolean) => void {
  const isTable = url.includes('/rest/v1/');
  const isData = isTable || url.includes('/functions/v1/');
  const isWrite = isData && method !== 'GET' && method !== 'HEAD' && !HARMLESS.test(target);
  // Counted at the write's start and end, as a load that begins in between may miss the write.
  if (isWrite) doubts += 1;
  underWay += 1;
  writesUnderWay += Number(isWrite);
  return (isOk) => {
    underWay -= 1;
    writesUnderWay -= Number(isWrite);
    if (isWrite || (isTable && !isOk)) doubts += 1;
  };
}
