import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { dataOf } from '@/core/net';

type Services = Database['public']['Tables']['user_services'];

/** A service of the business's list. */
export type UserService = Services['Row'];

export type NewService = Pick<
  UserService,
  'service_name' | 'default_price' | 'duration_minutes' | 'default_frequency' | 'is_one_off'
>;

export const fetchServices = (businessId: string): Promise<UserService[]> =>
  dataOf(getClient().from('user_services').select('*').eq('user_id', businessId).order('service_name'));

export const addService = (businessId: string, service: NewService): Promise<UserService> =>
  dataOf(
    getClient()
      .from('user_services')
      .insert({ user_id: businessId, ...service })
      .select('*')
      .single(),
  );
