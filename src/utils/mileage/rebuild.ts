import type { RecordedLeg } from './dayPlan';
import type { MileageContext } from './records';

/** The most days of one rebuild */
export const MAX_REBUILD_DAYS = 14;

export interface RebuildOptions {
  /** Only the signed-in member's own drives, no road look-ups, and nothing is taken away. */
  background?: boolean;
  /** Throws when the work must stop. */
  assertCurrent?: () => void;
}

export interface RebuildResult {
  days: number;
  /** Trips added, changed or removed */
  written: number;
  /** Steps that went wrong or were left for later. Above 0 the rebuild is incomplete. */
  failed: number;
}

/** Makes the automatic trips of these days those that their jobs ask for. `legs` are this phone's recordings. */
export async function rebuildMileageDays(
  _ctx: MileageContext,
  _days: readonly string[],
  _legs: readonly RecordedLeg[] = [],
  _options: RebuildOptions = {},
): Promise<RebuildResult> {
  throw new Error('not built yet');
}
