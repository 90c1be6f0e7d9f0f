import { randomUUID } from 'node:crypto';
import type { Json } from '../../src/core/database.ts';
import type { TestBackendClient } from '../../tests/support/backend.ts';

interface SeasonAnswer {
  success: boolean;
  job_id?: string;
  plan_id?: string;
  quote_linked?: boolean;
  reason?: string;
}

export async function bookSeason(
  app: TestBackendClient,
  p_booking: Json,
  p_request_id: string = randomUUID(),
) {
  const { data } = await app.rpc('create_seasonal_booking', { p_request_id, p_booking }).throwOnError();
  return data as unknown as SeasonAnswer;
}

export const refusal = (reason: string) => ({
  success: false,
  code: 'seasonal_booking_rejected',
  reason: `seasonal_${reason}`,
});
