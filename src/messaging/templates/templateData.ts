import { getClient } from '@/core/backend/state';
import { isMissingColumnError } from '@/core/dbErrors';
import { dataOf } from '@/core/net';
import {
  type MessageTemplateMap,
  normalizeMessageTemplates,
} from '../../../supabase/functions/_shared/templates/templateTypes';

/** Whether the backend is older than a business's own wordings. */
export function isMissingTemplatesColumn(failure: unknown): boolean {
  const { message, details, hint } = Object(failure);
  return isMissingColumnError(failure) && [message, details, hint].join(' ').includes('message_templates');
}

export async function fetchMessageTemplates(businessId: string): Promise<MessageTemplateMap> {
  try {
    const read = getClient().from('profiles').select('message_templates').eq('id', businessId).maybeSingle();
    return normalizeMessageTemplates((await dataOf(read, 8000))?.message_templates);
  } catch (failure) {
    if (isMissingTemplatesColumn(failure)) return {};
    throw failure;
  }
}
