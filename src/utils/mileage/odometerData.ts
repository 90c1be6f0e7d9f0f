import { getClient } from '@/core/backend/state';
import { isIsoDay } from '@/core/businessDay';
import { dataOf } from '@/core/net';
import { readReportPages } from '@/core/readAllPages';
import { addOrChange } from './addOrChange';
import { CALL_MS, canManageMileage, requireManager } from './member';
import { mileageTaxYear } from './rates';
import { type MileageContext, ODOMETER_SELECT, type OdometerDraft, type OdometerReading } from './records';

const READING_LIMIT = 10_000_000;

const readings = () => getClient().from('vehicle_odometer_readings');

export const validOdometerDraft = ({ vehicleId, date, reading }: OdometerDraft): boolean =>
  !!vehicleId && isIsoDay(date) && reading >= 0 && reading < READING_LIMIT;

export async function loadOdometer(ctx: MileageContext, year: number): Promise<OdometerReading[]> {
  if (!canManageMileage(ctx)) return [];
  const { start, end } = mileageTaxYear(ctx.country, year);
  return readReportPages(() =>
    readings()
      .select(ODOMETER_SELECT)
      .match({ user_id: ctx.businessId, archived: false })
      .gte('reading_date', start)
      .lte('reading_date', end)
      .order('reading_date')
      .order('id'),
  );
}

export async function addOdometerReading(ctx: MileageContext, form: OdometerDraft): Promise<void> {
  requireManager(ctx, validOdometerDraft(form));
  const { id, vehicleId, date, reading, kind, photoPath } = form;
  const columns = {
    user_id: ctx.businessId,
    vehicle_id: vehicleId,
    reading_date: date,
    reading: Math.round(reading * 10) / 10,
    kind,
    photo_path: photoPath,
    created_by: ctx.userId,
  };
  await addOrChange(
    () => dataOf(readings().insert({ id, ...columns }), CALL_MS),
    () =>
      dataOf(
        readings().update(columns).match({ id, user_id: ctx.businessId }).select('id').single(),
        CALL_MS,
      ),
  );
}
