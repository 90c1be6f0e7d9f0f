import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { dataOf } from '@/core/net';

type Services = Database['public']['Tables']['user_services'];

export type UserService = Services['Row'];

export type NewService = Omit<Services['Insert'], 'user_id' | 'created_at'>;

export const fetchServices = (businessId: string): Promise<UserService[]> =>
  dataOf(getClient().from('user_services').select('*').eq('user_id', businessId).order('service_name'));

/** If the phone has made the id, the call can be repeated after a lost answer: it updates the same service. */
export const addService = (businessId: string, service: NewService): Promise<UserService> =>
  dataOf(
    getClient()
      .from('user_services')
      .upsert({ user_id: businessId, ...service })
      .select('*')
      .single(),
  );
