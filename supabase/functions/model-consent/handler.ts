import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { consentOf, modelCompany, modelUses } from '../_shared/model.ts';
import { shownMembership } from '../_shared/staff.ts';
import type { ModelConsent, ModelTerms } from './wire.ts';

const Consent: z.ZodType<ModelConsent> = z.object({ company: z.string().min(1), agreed: z.boolean() });
const Question = z.object({ consent: Consent.optional() });

/** Returns whose language model this member's app uses, and for what. Stores whether the member agrees. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const user_id = await signedInCaller(request, server);
  const { consent } = await bodyOf(request, Question);
  const company = modelCompany(env);
  if (consent && consent.company === company) {
    const row = { user_id, ...consent, answered_at: new Date().toISOString() };
    await server.from('model_consents').upsert(row).throwOnError();
  }
  const [agreed, member] = await Promise.all([
    consentOf(user_id, { server, env }),
    shownMembership(server, user_id),
  ]);
  // Crew have no receipts, statements or lists to read.
  const uses = modelUses(env).filter((use) => use === 'help' || member?.role !== 'operator');
  const terms: ModelTerms = { company, uses, agreed };
  return Response.json({ success: true, ...terms });
};
