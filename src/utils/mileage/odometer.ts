import { toDateKey } from '@/core/businessDay';
import { compareTexts } from '@/core/compareTexts';
import { mileageTaxYear } from './rates';
import type { OdometerReading } from './records';

/** A vehicle's readings of a tax year */
export interface YearOdometer {
  vehicleId: string;
  start: OdometerReading | null;
  /** The reading of the year's last day or, while the year runs, today's */
  end: OdometerReading | null;
  readings: OdometerReading[];
}

export function yearOdometer(
  readings: readonly OdometerReading[],
  year: number,
  country = 'US',
  today = toDateKey(),
): YearOdometer[] {
  const { start, end } = mileageTaxYear(country, year);
  const ofYear = readings.filter(
    ({ archived, reading_date }) => !archived && start <= reading_date && reading_date <= end,
  );
  const vehicleIds = new Set(ofYear.map(({ vehicle_id }) => vehicle_id));
  return [...vehicleIds].map((vehicleId) => {
    const ofVehicle = ofYear.filter(({ vehicle_id }) => vehicle_id === vehicleId);
    // A reading is corrected by entering it again, so the newest of a day holds.
    const readOn = (day: string, wanted: string) =>
      ofVehicle
        .filter(({ reading_date, kind }) => reading_date === day && kind === wanted)
        .sort((a, b) => compareTexts(a.created_at, b.created_at))
        .at(-1);
    return {
      vehicleId,
      start: readOn(start, 'year_start') ?? null,
      end: readOn(end, 'year_end') ?? readOn(today, 'year_end') ?? null,
      readings: [...ofVehicle].sort(
        (a, b) => compareTexts(a.reading_date, b.reading_date) || compareTexts(a.id, b.id),
      ),
    };
  });
}
