import { z } from 'zod';
import type { ImportRequest } from './wire.ts';
import { bodyOf, isRefusal, Refusal, type Handler } from '../_shared/answer.ts';
import { callerId, serverClient, type Server } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { confirm, extract, match, undo } from './actions.ts';
import { isVisual, MOST_RECORDS } from './reading/sources.ts';
import { type Caller, fetchCaller, fetchSession } from './sessions.ts';
import { textsIn } from './texts.ts';

const MOST_BYTES = 16 * 1024 * 1024;
const MOST_SOURCES = 15;
const MOST_VISUAL_SOURCES = 10;
/** Reading and checking ask the model and the places service, which are paid by use. */
const PAID_STEPS_A_DAY = 100;

const Source = z.object({
  format: z.enum(['image', 'pdf', 'csv', 'text']),
  data: z.string(),
  label: z.string().transform((label) => label.slice(0, 200).toWellFormed().replaceAll('\0', '')),
});
const Decision = z.object({
  group_id: z.string().regex(/^\d+$/),
  action: z.enum(['add', 'update', 'split', 'skip']),
  weekday: z.int().min(0).max(6).nullish(),
  frequency_days: z.int32().positive().nullish(),
});
const session_id = z.guid();
const Question: z.ZodType<ImportRequest> = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('extract'),
    target_user_id: z.guid().toLowerCase(),
    sources: z
      .array(Source)
      .min(1)
      .max(MOST_SOURCES)
      .refine((sources) => sources.filter(isVisual).length <= MOST_VISUAL_SOURCES),
  }),
  z.object({ action: z.literal('match'), session_id, in_parts: z.boolean().optional() }),
  z.object({
    action: z.literal('confirm'),
    session_id,
    revision: z.string(),
    decisions: z.array(Decision).max(MOST_RECORDS),
  }),
  z.object({ action: z.literal('undo'), session_id }),
]);

/** Imports a business's client list: reads it, checks it for duplicates, saves it, and can undo that. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const member = await callerId(request, server);
  if (!member) return denied();
  const body = await bodyOf(request, Question, MOST_BYTES).catch((error: unknown) => {
    if (!isRefusal(error, 'too_large')) throw error;
  });
  if (!body) return refused(413, { code: 'import_too_large' });

  if (body.action === 'extract') {
    const caller = await fetchCaller(server, member, body.target_user_id);
    if (!caller) return denied();
    await limitPaidSteps(server, caller);
    return done(await extract(body.sources, { server, env, caller }).catch(orTooOften(caller)));
  }

  const session = await fetchSession(server, body.session_id);
  if (!session) throw new Refusal('import_expired', textsIn(null).expired);
  const caller = await fetchCaller(server, member, session.user_id);
  if (!caller) return denied();
  const context = { server, env, caller };
  if (body.action === 'match') {
    await limitPaidSteps(server, caller);
    return done(await match(session, body.in_parts ?? false, context));
  }
  if (body.action === 'undo') return done(await undo(session, context));
  const outcome = await confirm(session, body, context);
  return 'code' in outcome ? refused(409, { error: outcome.code, ...outcome }) : done(outcome);
};

async function limitPaidSteps(server: Server, caller: Caller): Promise<void> {
  const steps = { kind: 'import', subject: caller.business, most: PAID_STEPS_A_DAY, minutes: 24 * 60 };
  await limit(server, steps).catch(orTooOften(caller));
}

const orTooOften =
  ({ texts }: Caller) =>
  (error: unknown): never => {
    throw isRefusal(error, 'rate_limit') ? new Refusal('rate_limit', texts.tooOften) : error;
  };

const done = (answer: object) => Response.json({ success: true, ...answer });
const refused = (status: number, answer: object) => Response.json({ success: false, ...answer }, { status });

// The app's `withAuthRetry` could sign the user out after a 403, but the app doesn't use it for these requests.
const denied = () => refused(403, { code: 'access_denied', error: 'Access denied' });
