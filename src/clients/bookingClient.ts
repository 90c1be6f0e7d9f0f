import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

const COLUMNS =
  'id, name, email, phone, address_text, lat, lng, preferred_day_of_week, unit_billing, pass_fees';

/** The client's fields with which the booking wizard starts. Throws if there is no such client. */
export const fetchBookingClient = (clientId: string) =>
  dataOf(getClient().from('clients').select(COLUMNS).eq('id', clientId).single(), 8000);
