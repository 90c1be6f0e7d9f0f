import { getClient } from '@/core/backend/state';
import { getIsoDateInTz } from '@/core/businessDay';
import { dataOf } from '@/core/net';
import { homeClass } from './dayPlan';
import { CALL_MS, canManageMileage, requireManager } from './member';
import { currentMileageTaxYear, mileageTaxYear } from './rates';
import { type MileageContext, type MileageSettings, SETTINGS_SELECT } from './records';
import { businessToday } from './totals';

const table = () => getClient().from('mileage_settings');

export const fetchMileageSettings = (businessId: string): Promise<MileageSettings | null> =>
  dataOf(table().select(SETTINGS_SELECT).eq('user_id', businessId).maybeSingle(), CALL_MS);

/** Begins the log today, unless it has begun. Does nothing for crew. */
export async function ensureMileageStarted(ctx: MileageContext): Promise<MileageSettings | null> {
  const { businessId: user_id, settings } = ctx;
  if (!canManageMileage(ctx) || settings?.started_on) return settings;
  const started_on = businessToday(ctx.tz);
  const start = settings
    ? table().update({ started_on }).eq('user_id', user_id).is('started_on', null)
    : table().upsert({ user_id, started_on }, { onConflict: 'user_id', ignoreDuplicates: true });
  const started = await dataOf(start.select(SETTINGS_SELECT).maybeSingle(), CALL_MS);
  // The row was written meanwhile, perhaps without `started_on`.
  return started ?? ensureMileageStarted({ ...ctx, settings: await fetchMileageSettings(user_id) });
}

/**
 * Saves whether the start place is a place of business. `alsoEarlier` also reclassifies the earlier automatic drives from
 * or to the start place, unless somebody has confirmed or edited them: mostly only this tax year's.
 */
export async function saveHomeOffice(
  ctx: MileageContext,
  homeOffice: boolean,
  alsoEarlier: boolean,
): Promise<MileageSettings> {
  requireManager(ctx);
  const answer = {
    user_id: ctx.businessId,
    home_office: homeOffice,
    answered_at: new Date().toISOString(),
    answered_by: ctx.userId,
  };
  if (alsoEarlier) {
    const today = businessToday(ctx.tz);
    const { start } = mileageTaxYear(ctx.country, currentMileageTaxYear(ctx.country, today));
    const earlier = getClient()
      .from('mileage_trips')
      .update({ classification: homeClass(homeOffice) })
      .match({ user_id: ctx.businessId, source: 'auto', edited: false })
      .is('ever_confirmed_at', null)
      .neq('classification', homeClass(homeOffice))
      .or('from_kind.eq.start,to_kind.eq.end');
    // The first answer holds for all years: it is often given only when last year's tax is due. So does a correction on
    // the same day. Later, the business may have moved.
    const { home_office: before = null, answered_at } = ctx.settings ?? {};
    const holdsForAll = before === null || (!!answered_at && getIsoDateInTz(ctx.tz, answered_at) === today);
    await dataOf(holdsForAll ? earlier : earlier.gte('trip_date', start), CALL_MS);
  }
  return dataOf(table().upsert(answer, { onConflict: 'user_id' }).select(SETTINGS_SELECT).single(), CALL_MS);
}
