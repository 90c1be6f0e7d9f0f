import type { ExistingClient, ImportGroup } from '../../supabase/functions/import-clients/wire.ts';

/** A group for one new client, whose name is the group's id. */
export const aGroup = (name: string, fields: Partial<ImportGroup> = {}): ImportGroup => ({
  group_id: name,
  kind: 'new',
  name,
  formatted_address: null,
  address_text: '3 Oak Rd',
  phones: [],
  email: null,
  sources: [],
  check_merge: false,
  record_ids: [`${name} 1`],
  no_address: false,
  reason: null,
  weekday: null,
  frequency_days: null,
  existing_client_id: null,
  existing: null,
  changes: null,
  ...fields,
});

/** The fields of a group that matches a client. */
export const matching = (id: string, existing: Partial<ExistingClient> = {}): Partial<ImportGroup> => ({
  kind: 'update',
  existing_client_id: id,
  existing: {
    name: 'Vic Ward',
    address_text: '7 Oak Rd',
    phone: null,
    email: null,
    preferred_day_of_week: null,
    service_frequency_days: null,
    ...existing,
  },
  changes: {},
});
