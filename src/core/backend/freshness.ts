import { pause } from '../net';

// At a start, several things ask for the same rows within seconds. This tells them when the first answer will do,
// and what can wait when the first screen has its answers.

const FRESH_MS = 30_000;

/**
 * What is sent by POST or PATCH although it changes nothing that home or the bell show: what a start or its first taps
 * send, and what can take minutes to answer. A start writes the phone's language to `profiles`; screens that change more
 * of a profile reload by themselves.
 */
const HARMLESS = new RegExp(
  '^(rpc/get_\\w+|rpc/\\w+_count|rpc/hours_accepted_breaks|rpc/jobs_to_invoice|rpc/overdue_invoices' +
    '|profiles|orvane-weights|sms-sender-setup|sms-send|support-chat|send-push-notification' +
    '|road-distances|mileage-distances|find-places|help-assistant|extract-receipt|reconcile-statement|model-consent)$',
);

let doubts = 0;

/**
 * Call it as a load begins. The function that it returns tells whether that load can stand in for another: it began
 * moments ago, and since then this phone has written nothing and none of its reads has failed.
 */
export function trackFreshness(): () => boolean {
  const [beganAt, doubtsThen] = [Date.now(), doubts];
  return () => doubts === doubtsThen && Math.abs(Date.now() - beganAt) < FRESH_MS;
}

let underWay = 0;
let writesUnderWay = 0;

const LOOK_EVERY_MS = 200;
const LONGEST_WAIT_MS = 10_000;

/** For ten seconds at most. */
async function waitWhile(isBusy: () => boolean): Promise<void> {
  for (let waited = 0; isBusy() && waited < LONGEST_WAIT_MS; waited += LOOK_EVERY_MS) {
    await pause(LOOK_EVERY_MS);
  }
}

/** Done once no request is under way: on a slow line, each holds up those after it. */
export async function whenNoRequestRuns(): Promise<void> {
  await pause(LOOK_EVERY_MS); // what appears together with the caller asks first
  await waitWhile(() => underWay > 0);
}

/** Done once what this phone writes has been answered: until then a load can miss the last tap. */
export const whenWritesAnswered = (): Promise<void> => waitWhile(() => writesUnderWay > 0);

/** For the request road. Returns what to call when the request has ended. */
export function noteRequest(method: string, target: string, url: string): (isOk: boolean) => void {
  const isTable = url.includes('/rest/v1/');
  const isData = isTable || url.includes('/functions/v1/');
  const isWrite = isData && method !== 'GET' && method !== 'HEAD' && !HARMLESS.test(target);
  // At both ends: a load that begins while a write is under way may not see it.
  if (isWrite) doubts += 1;
  underWay += 1;
  writesUnderWay += Number(isWrite);
  return (isOk) => {
    underWay -= 1;
    writesUnderWay -= Number(isWrite);
    if (isWrite || (isTable && !isOk)) doubts += 1;
  };
}
