import { z } from 'zod';
import { SMS_REFUSALS, type SmsRefusal, TEXTING_COUNTRIES } from '../../supabase/functions/_shared/sms/wire';

// The answers of the backend's texting functions.

const text = z.string().nullable().catch(null);
const count = z.number().catch(0);
const maybeCount = z.number().nullable().catch(null);
const isTrue = z.boolean().catch(false);

/** An object that gets its defaults if it is missing or invalid. */
function orDefaults<Shape extends z.ZodRawShape>(shape: Shape) {
  const record = z.object(shape);
  return record.catch(() => record.parse({}));
}

export const StatusAnswer = z
  .object({
    ok: z.literal(true),
    /** Texts are sent only if "approved". */
    step: z.enum(['not_started', 'number_bought', 'pending', 'approved', 'rejected']),
    country: z.enum(TEXTING_COUNTRIES).catch('US'),
    sender: z
      .looseObject({ phone_number: text, sandbox: isTrue, reminders_enabled: isTrue })
      .nullable()
      .catch(null),
    usage: orDefaults({
      month: z.string().catch(''),
      sent: count,
      used: count,
      /** The month's allowance */
      limit: z.number().catch(250),
      /** Including bought credits */
      left: count,
    }),
    packs: orDefaults({
      left: count,
      expires_at: text,
      last_day: z.iso.date().nullable().catch(null),
      /** Texts held until there are credits */
      waiting: count,
    }).transform(({ expires_at, last_day, ...packs }) => ({
      ...packs,
      expiresAt: expires_at,
      lastDay: last_day,
    })),
    pack_offer: z
      .object({ credits: z.number(), amount_cents: z.number(), currency: z.string() })
      .transform(({ amount_cents, ...offer }) => ({ ...offer, amountCents: amount_cents }))
      .nullable()
      .catch(null),
    topup_available: isTrue,
    needs_business_name: isTrue,
    prefill: z.unknown().optional(),
  })
  .transform(({ ok: _ok, pack_offer, topup_available, needs_business_name, ...status }) => ({
    ...status,
    packOffer: pack_offer,
    topupAvailable: topup_available,
    needsBusinessName: needs_business_name,
  }));

export type ServerSmsStatus = z.infer<typeof StatusAnswer>;

export const SentAnswer = z
  .object({
    ok: z.literal(true),
    status: z.enum(['sent', 'scheduled']).catch('sent'),
    sendAfter: text,
    used: maybeCount,
    limit: maybeCount,
    awaitingCredits: z.literal(true).optional().catch(undefined),
    awaitingDay: isTrue,
  })
  .transform(({ used, limit, ...sent }) => ({
    ...sent,
    left: used === null || limit === null ? null : Math.max(0, limit - used),
  }));

const segments = z.number().catch(1);

/** The answer's `text`, if there is one, is the body with its signature. */
export const PreviewAnswer = z
  .object({ ok: z.literal(true), body: z.string(), segments, text, text_segments: segments })
  .transform((answer) =>
    answer.text
      ? { body: answer.text, segments: answer.text_segments }
      : { body: answer.body, segments: answer.segments },
  );

export const RefusalAnswer = orDefaults({
  error: text,
  fields: z.array(z.unknown()).optional().catch(undefined),
});

/** Why a texting function failed; "network" if no answer came. */
export type SmsError = SmsRefusal | 'network';

export function refusalIn(answer: unknown): SmsError {
  const { error } = RefusalAnswer.parse(answer);
  return error === 'au_number_missing'
    ? 'not_configured'
    : z.enum(SMS_REFUSALS).catch('internal').parse(error);
}
