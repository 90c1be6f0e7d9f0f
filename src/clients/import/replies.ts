import { z } from 'zod';
import type { ImportGroup } from '../../../supabase/functions/import-clients/wire';

// Parses the service's replies. The service is deployed separately, so a missing detail must not make a whole list
// unreadable.

const text = z.string().nullable().catch(null);
const texts = z.array(z.string()).catch([]);
const number = z.number().nullable().catch(null);
const count = z.coerce.number().catch(0);
const flag = z.boolean().catch(false);
const name = z.string().catch('');
const id = z.coerce.string();

const group: z.ZodType<ImportGroup> = z.object({
  group_id: z.string(),
  kind: z.enum(['new', 'update', 'maybe']),
  name,
  formatted_address: text,
  address_text: text,
  phones: texts,
  email: text,
  sources: texts,
  check_merge: flag,
  record_ids: z.array(id),
  members: z.array(z.object({ id, name, address: text, weekday: number, frequency_days: number })).catch([]),
  no_address: flag,
  reason: text,
  weekday: number,
  frequency_days: number,
  existing_client_id: text,
  existing: z
    .object({
      name: text,
      address_text: text,
      phone: text,
      email: text,
      preferred_day_of_week: number,
      service_frequency_days: number,
    })
    .nullable()
    .catch(null),
  changes: z
    .object({ phone: text, add_phones: texts, email: text, address_text: text, note_line: text })
    .nullable()
    .catch(null),
});

const groupList = z.object({ groups: z.array(group).nullable().catch(null), revision: text });

export const extractReply = z.object({
  session_id: text,
  preview: groupList.catch({ groups: null, revision: null }),
  empty_sources: texts,
  addresses_left: count,
});

/** Also the reply if "confirm" is refused because the groups have changed. */
export const matchReply = groupList.extend({ match: text, addresses_left: count });

export const confirmReply = z.object({ imported: count, updated: count, skipped: count });

export const undoReply = z.object({
  reverted: count,
  hard_deleted: count,
  archived: count,
  warnings: z.array(z.unknown()).catch([]),
});
