import type { ModelConsent, ModelTerms, ModelUse } from '../../supabase/functions/model-consent/wire';
import { t } from '@/i18n/messages';
import { getClient } from './backend/state';
import { decideDialog } from './dialogs';
import { getCachedUserId } from './identity';
import { replyOf } from './net';

// Another company's model reads photos, lists and more for members, and answers their questions. Members are asked
// whether that company may get what they send. The edge functions check the answer too.

const CALL_MS = 8000;

/** The terms that the backend has last sent, and for whom. */
let known: { member: string | null; terms: ModelTerms } | undefined;

async function call(consent?: ModelConsent): Promise<ModelTerms> {
  const member = getCachedUserId();
  const body = { consent };
  const terms = (await replyOf(
    getClient().functions.invoke('model-consent', { body }),
    CALL_MS,
  )) as ModelTerms;
  known = { member, terms };
  return terms;
}

export const fetchModelTerms = (): Promise<ModelTerms> => call();

export const saveModelConsent = (company: string, agreed: boolean): Promise<ModelTerms> =>
  call({ company, agreed });

/** Asks whether `company` may get what the member sends. Null if they leave without an answer. */
export const askForModelConsent = (company: string): Promise<boolean | null> =>
  decideDialog({
    title: t('modelConsent.title', { company }),
    message: t('modelConsent.body', { company }),
    confirmText: t('modelConsent.allow'),
    cancelText: t('modelConsent.decline'),
  });

interface Need {
  /** The member's task needs the model. So they are asked again even if they have declined before. */
  isNeeded?: boolean;
}

/**
 * Call before anything is sent to the model. Asks members who haven't answered yet. Returns false if they don't agree.
 */
export async function ensureModelConsent(use: ModelUse, { isNeeded = false }: Need = {}): Promise<boolean> {
  const heard = !isNeeded && known?.member === getCachedUserId() ? known : undefined;
  // If the terms can't be read, nobody is asked here: the edge function checks the member's answer too.
  const terms = heard?.terms ?? (await fetchModelTerms().catch(() => null));
  if (!terms?.uses.includes(use)) return true;
  const { company, agreed } = terms;
  if (agreed || (agreed === false && !isNeeded)) return agreed;
  const answer = await askForModelConsent(company);
  // If the answer can't be saved, the member is asked again next time.
  if (answer !== null && answer !== agreed) await saveModelConsent(company, answer).catch(() => {});
  return answer === true;
}
