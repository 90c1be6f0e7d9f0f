import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { ensureModelConsent } from '@/core/modelConsent';
import { withTimeout } from '@/core/net';
import type { ChatTurn } from '../../../supabase/functions/_shared/chatTurn';

/** A last resort: the request itself times out earlier. */
const ANSWER_MS = 80_000;

const UNREACHED = "Sorry, I couldn't connect right now. Try again in a moment.";
const FAILED = 'Sorry, something went wrong. Try again in a moment.';

const Reply = z.object({
  success: z.unknown().optional(),
  response: z.string().catch(''),
  offer_human: z.unknown().optional(),
  error: z.string().catch(''),
});

const NOTHING = { response: '', error: '' };

interface Answer {
  content: string;
  /** The assistant suggests to ask a person. */
  offerHuman?: true;
}

/** Never throws: a failure becomes the assistant's answer. */
export async function askAssistant(message: string, history: ChatTurn[]): Promise<Answer> {
  try {
    await ensureModelConsent('help'); // if the member declines, the answer comes from the written guides
    const body = { message, history, support_inbox: true };
    const call = getClient().functions.invoke('help-assistant', { body });
    const { data, error } = await withTimeout(call, ANSWER_MS);
    if (error) return unreached('edge_function_error');
    const { success, response, offer_human, error: refusal } = Reply.catch(NOTHING).parse(data);
    if (success !== true || !response) return { content: refusal || FAILED };
    return offer_human === true ? { content: response, offerHuman: true } : { content: response };
  } catch {
    return unreached('network_exception');
  }
}

function unreached(reason: string): Answer {
  logger.logEvent('help_error', { reason });
  return { content: UNREACHED };
}
