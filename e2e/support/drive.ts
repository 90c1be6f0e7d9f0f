import type { Request } from 'playwright-core';
import type { Phone, Place } from './phone.ts';

const SPEED_M_S = 14;
/** In one long step, the app's timeouts would end requests whose answers are on their way. */
const STEP_S = 5;
const METRES_A_DEGREE = 111_195;

/**
 * Drives first east or west, then north or south, as the local road service has no diagonal streets. The phone's clock
 * goes on meanwhile. Something in the app must watch the phone's place, or this times out.
 */
export async function driveTo(phone: Phone, to: Place): Promise<void> {
  await using app = await workOf(phone);
  for (const end of [{ lat: phone.place().lat, lng: to.lng }, to]) {
    const from = phone.place();
    const steps = Math.ceil(metresBetween(from, end) / (SPEED_M_S * STEP_S));
    for (let step = 1; step <= steps; step += 1) {
      const share = step / steps;
      await phone.moveTo({
        lat: from.lat + (end.lat - from.lat) * share,
        lng: from.lng + (end.lng - from.lng) * share,
      });
      await untilHeard(phone);
      await app.untilIdle();
      await app.letPass();
    }
  }
}

/** Lets time pass where the phone is. */
export async function stay(phone: Phone, minutes: number): Promise<void> {
  await using app = await workOf(phone);
  for (let passed = 0; passed < minutes * 60; passed += STEP_S) await app.letPass();
}

/** Only for ways straight to the north, south, east or west. */
function metresBetween(from: Place, to: Place): number {
  const east = (to.lng - from.lng) * Math.cos((from.lat * Math.PI) / 180);
  return METRES_A_DEGREE * (Math.abs(to.lat - from.lat) + Math.abs(east));
}

const untilHeard = (phone: Phone) =>
  phone.waitForFunction(({ lat, lng }) => {
    const heard = JSON.parse(localStorage.getItem('phone.lastFix') ?? '{}');
    return heard.latitude === lat && heard.longitude === lng;
  }, phone.place());

/** Follows the app's requests until it is disposed of. Meanwhile no trace is kept, which would double the time. */
async function workOf(phone: Phone) {
  const { tracing } = phone.context();
  await tracing.stopChunk();
  const running = new Set<Request>();
  const start = (request: Request) => void running.add(request);
  const end = (request: Request) => void running.delete(request);
  phone.on('request', start).on('requestfinished', end).on('requestfailed', end);

  async function untilIdle(): Promise<void> {
    do await phone.evaluate(untilLocksReleased);
    while (running.size > 0);
  }

  return {
    untilIdle,
    async letPass() {
      await phone.clock.runFor(STEP_S * 1000);
      await untilIdle();
    },
    async [Symbol.asyncDispose]() {
      phone.off('request', start).off('requestfinished', end).off('requestfailed', end);
      await tracing.startChunk();
    },
  };
}

/** Runs in the page, where work on the phone's events and on stored data holds locks. */
export async function untilLocksReleased(): Promise<void> {
  // Between two locks the app may look idle for a moment.
  for (let looks = 0; looks < 2; looks += 1) {
    const { held, pending } = await navigator.locks.query();
    if (!held?.length && !pending?.length) continue;
    looks = -1;
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
}
