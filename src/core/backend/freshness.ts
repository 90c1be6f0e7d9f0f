// At a start, several things ask for the same rows within seconds. This tells them when the first answer will do.

const FRESH_MS = 30_000;

/**
 * What a start sends by POST or PATCH although it changes nothing that home or the bell show. A start writes
 * the phone's language to `profiles`; screens that change more of a profile reload by themselves.
 */
const HARMLESS =
  /^(rpc\/get_\w+|rpc\/\w+_count|rpc\/hours_accepted_breaks|profiles|orvane-weights|sms-sender-setup)$/;

let doubts = 0;

/**
 * Call it as a load begins. The function that it returns tells whether that load can stand in for another: it began
 * moments ago, and since then this phone has written nothing and none of its reads has failed.
 */
export function trackFreshness(): () => boolean {
  const [beganAt, doubtsThen] = [Date.now(), doubts];
  return () => doubts === doubtsThen && Math.abs(Date.now() - beganAt) < FRESH_MS;
}

/** For the request road. Returns what to call when the request has ended. */
export function noteRequest(method: string, target: string, url: string): (isOk: boolean) => void {
  const isTable = url.includes('/rest/v1/');
  const isData = isTable || url.includes('/functions/v1/');
  const isWrite = isData && method !== 'GET' && method !== 'HEAD' && !HARMLESS.test(target);
  // At both ends: a load that begins while a write is under way may not see it.
  if (isWrite) doubts += 1;
  return (isOk) => {
    if (isWrite || (isTable && !isOk)) doubts += 1;
  };
}
