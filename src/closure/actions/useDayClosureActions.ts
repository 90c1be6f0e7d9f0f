import type { ClosureJob, DayClosureActions, DayClosureInputs, OverdueInvoice } from './types';

export function useDayClosureActions<
  Job extends ClosureJob,
  Visit extends ClosureJob,
  Invoice extends OverdueInvoice,
>(_inputs: DayClosureInputs<Job, Visit, Invoice>): DayClosureActions<Job, Visit, Invoice> {
  throw new Error('Not built yet');
}
