/*
 * Turns a message type and its values into the finished text for a client. The owner's wording is
 * tried first, and the standard one is filled if that leaves nothing. Types that need a link get
 * it appended if the text lacks it.
 */
import type { Language } from '@/i18n/messages';
import { fillTemplate } from '../../../supabase/functions/_shared/templates/fill';
import {
  LINK_REQUIRED_TYPES,
  type MessageTemplateType,
  type MessageVars,
  normalizeMessageTemplates,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import { serviceIn } from '../../../supabase/functions/_shared/templates/standard';
import { standardWording } from './words';

export const defaultMessageTemplate = (type: MessageTemplateType, language: Language): string =>
  standardWording(language).defaults[type];

/** The text for the client: in the business's own wording if `templates` has a usable one, otherwise in ours. */
export function renderMessageTemplate(
  type: MessageTemplateType,
  vars: MessageVars,
  templates: unknown,
  language: Language,
): string {
  // A blank name counts as none, so a greeting never has a gap.
  const client_first_name =
    String(vars.client_first_name ?? '').trim() || standardWording(language).nameFallback;
  const values = { ...vars, client_first_name };
  const needsLink = LINK_REQUIRED_TYPES.has(type);
  const link = needsLink ? String(vars.link ?? '').trim() : '';

  // Without its link, an owner's wording such as "Thanks Ann!" would say nothing of the invoice,
  // so the standard text is used.
  const own = needsLink && !link ? undefined : normalizeMessageTemplates(templates)[type];
  const text =
    fillTemplate(own ?? '', type, values) ||
    fillTemplate(defaultMessageTemplate(type, language), type, {
      ...values,
      service: serviceIn(language, String(vars.service ?? '')),
    });
  // For types that need no link, `link` is empty. Every text includes the empty string, so nothing
  // is appended.
  return text.includes(link) ? text : `${text} ${link}`;
}
