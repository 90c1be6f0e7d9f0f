import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { readReceipt } from '../_shared/receipts/reader.ts';
import { activeStaffMember } from '../_shared/staff.ts';

/** Fits a photo of 10 MiB in base64. */
const MOST_BYTES = 14 * 1024 * 1024;

const Question = z.object({ image_base64: z.string(), country: z.string().nullish() });

export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const member = await activeStaffMember(request, server);
  const { image_base64, country = null } = await bodyOf(request, Question, MOST_BYTES);
  const extraction = await readReceipt({ base64: image_base64 }, country, member, { server, env });
  return Response.json({ success: true, extraction });
};
