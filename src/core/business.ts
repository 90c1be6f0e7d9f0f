import { getClient } from './backend/state';
import type { Row } from './database';
import { dataOf } from './net';

/**
 * The business's row as it is now, for the owner and the office. Read it whenever a screen opens: a colleague may have
 * changed the settings. Crew can only read the view `businesses`, and accountants only some columns.
 */
export const fetchBusiness = (businessId: string, ms = 8000): Promise<Row<'profiles'>> =>
  dataOf(getClient().from('profiles').select('*').eq('id', businessId).single(), ms);
