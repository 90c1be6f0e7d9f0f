import type { MileageContext, OdometerDraft, OdometerReading } from './records';

export function validOdometerDraft(_form: OdometerDraft): boolean {
  throw new Error('not built yet');
}

/** The readings of a tax year. None for crew. */
export async function loadOdometer(_ctx: MileageContext, _year: number): Promise<OdometerReading[]> {
  throw new Error('not built yet');
}

export async function addOdometerReading(_ctx: MileageContext, _form: OdometerDraft): Promise<void> {
  throw new Error('not built yet');
}
