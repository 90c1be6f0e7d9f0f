import { getClient } from '@/core/backend/state';
import { isMissingColumnError } from '@/core/dbErrors';
import { fieldsOf } from '@/core/json';
import { dataOf } from '@/core/net';
import {
  type MessageTemplateMap,
  normalizeMessageTemplates,
} from '../../../supabase/functions/_shared/templates/templateTypes';

/** Whether `failure` means that the database can't store wordings yet. */
export function isMissingTemplatesColumn(failure: unknown): boolean {
  const { message, details, hint } = Object(failure);
  return isMissingColumnError(failure) && [message, details, hint].join(' ').includes('message_templates');
}

export async function fetchMessageTemplates(businessId: string): Promise<MessageTemplateMap> {
  try {
    const read = getClient()
      .from('businesses')
      .select('message_templates')
      .eq('id', businessId)
      .maybeSingle();
    return normalizeMessageTemplates((await dataOf(read, 8000))?.message_templates);
  } catch (failure) {
    if (isMissingTemplatesColumn(failure)) return {};
    throw failure;
  }
}

const SAVE_TRIES = 3;

/** Sets one wording, or removes it if `text` is null. Returns all wordings as they are now. */
export async function saveMessageTemplate(
  businessId: string,
  key: keyof MessageTemplateMap,
  text: string | null,
): Promise<MessageTemplateMap> {
  const profiles = () => getClient().from('profiles');
  for (let tries = 0; tries < SAVE_TRIES; tries += 1) {
    const read = await dataOf(
      profiles().select('message_templates, updated_at').eq('id', businessId).single(),
      8000,
    );
    const { [key]: _old, ...others } = fieldsOf(read.message_templates);
    const wordings = text === null ? others : { ...others, [key]: text };
    const message_templates = Object.keys(wordings).length ? wordings : null;
    // All wordings are in one column. So the update is refused if another phone has saved since the read.
    const write = profiles()
      .update({ message_templates })
      .match({ id: businessId, updated_at: read.updated_at });
    const written = await dataOf(write.select('id'), 8000);
    if (written.length) return normalizeMessageTemplates(message_templates);
  }
  throw new Error('The wordings kept changing while they were saved');
}
