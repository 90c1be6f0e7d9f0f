import { getCachedBusinessId, isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import {
  MAX_TEMPLATE_LENGTH,
  type MessageTemplateType,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import { setMessageTemplatesCache } from '../templates/store';
import { saveMessageTemplate } from '../templates/templateData';
import { isSavable } from './templates';
import type { ComposerStore } from './types';

/** Saves the body as the business's own wording of the chosen template, for this channel. */
export async function saveTemplate(store: ComposerStore): Promise<void> {
  const { template, channel, body } = store.get();
  const businessId = getCachedBusinessId();
  const text = body.trim();
  if (!businessId || !isOwner() || !isSavable(template) || !text) return;
  if (text.length > MAX_TEMPLATE_LENGTH) return store.set({ templateError: t('phase6.templateTooLong') });

  store.set({ isSavingTemplate: true, templateError: null });
  try {
    store.set({ savedTexts: await saveMessageTemplate(businessId, `composer_${channel}_${template}`, text) });
  } catch {
    store.set({ templateError: t('phase6.templateSaveFailed') });
  }
  store.set({ isSavingTemplate: false });
}

/** Saves one of the business's templates, or resets it if `text` is null. Returns why it failed, or null. */
export async function saveLegacyTemplate(
  store: ComposerStore,
  type: MessageTemplateType,
  text: string | null,
): Promise<string | null> {
  const businessId = getCachedBusinessId();
  if (!businessId || !isOwner()) return t('messageTemplates.ownerOnly');
  try {
    const savedTexts = await saveMessageTemplate(businessId, type, text);
    setMessageTemplatesCache(businessId, savedTexts);
    store.set({ savedTexts });
    return null;
  } catch {
    return t('phase6.templateSaveFailed');
  }
}
