import type { MileageContext, MileageSettings } from './records';

/** Begins the log today, unless it has begun. Does nothing for crew. */
export async function ensureMileageStarted(_ctx: MileageContext): Promise<MileageSettings | null> {
  throw new Error('not built yet');
}

/** Whether the start place is a place of business */
export async function saveHomeOffice(_ctx: MileageContext, _homeOffice: boolean): Promise<MileageSettings> {
  throw new Error('not built yet');
}
