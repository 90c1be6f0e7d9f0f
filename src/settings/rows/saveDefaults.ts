import { humanizeDbError } from '@/core/dbErrors';
import type { Update } from '@/core/database';
import { isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { isOfflineFailure } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';
import { t, type TextKey } from '@/i18n/messages';
import { setMessageTemplatesCache } from '@/messaging/templates/store';
import * as wordings from '@/messaging/templates/templateData';
import type { AccountDefault } from '../../../supabase/functions/_shared/invoices/sendChannels';
import type { MessageTemplateType } from '../../../supabase/functions/_shared/templates/templateTypes';
import { saveProfile } from '../screen/save';
import { settingsStore } from '../screen/store';

// What the business sends by default. The owner sees at once whether a change was saved, without waiting for the
// autosave. Each function returns why it failed, in words, or null.

export const saveInvoiceDelivery = (mode: AccountDefault | null): Promise<string | null> =>
  save({ default_invoice_delivery: mode }, 'settings.invoiceDeliverySaveFailed');

/** Null: quotes don't expire. */
export const saveQuoteValidDays = (days: number | null): Promise<string | null> =>
  save({ default_quote_valid_days: days }, 'quoteExpiry.settingSaveFailed');

export async function saveQuoteTerms(text: string, requireSignature: boolean): Promise<string | null> {
  if (!settingsStore().get().quoteTerms) return t('phase4.termsUnavailable');
  const default_quote_terms = text.trim() || null;
  return save({ default_quote_terms, quote_require_signature: requireSignature }, 'phase4.termsSaveFailed');
}

async function save(columns: Update<'profiles'>, failureKey: TextKey): Promise<string | null> {
  const store = settingsStore();
  try {
    const { id } = await fetchSignedInUser();
    if (!isOwner()) return t('settings.adminOnlyBody');
    await saveProfile(id, columns);
    store.noteSaved(columns);
    return null;
  } catch (failure) {
    // The change may have been stored although no answer came. The owner must see the stored value.
    void store.fetchInitialData();
    return humanizeDbError(failure, t(failureKey));
  }
}

/** Null restores the standard wording. */
export async function saveMessageTemplate(
  type: MessageTemplateType,
  text: string | null,
): Promise<string | null> {
  const store = settingsStore();
  try {
    const { id } = await fetchSignedInUser();
    if (!isOwner()) return t('messageTemplates.ownerOnly');
    const templates = await wordings.saveMessageTemplate(id, type, text);
    store.noteSaved({ message_templates: templates });
    setMessageTemplatesCache(id, templates);
    logger.logEvent('message_template_saved', { type, reset: text === null });
    return null;
  } catch (failure) {
    if (wordings.isMissingTemplatesColumn(failure)) {
      // This region's database can't store wordings yet. After the reload the editor says so.
      void store.fetchInitialData();
      return t('messageTemplates.notReady');
    }
    const usual = t('messageTemplates.saveFailed');
    return isOfflineFailure(failure) ? usual : humanizeDbError(failure, usual);
  }
}
