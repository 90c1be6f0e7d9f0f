import { type Env, type Handler, Refusal } from '../answer.ts';
import { serverClient, signedInCaller, type Server } from '../clients.ts';
import { isStaff, shownMembership } from '../staff.ts';
import { hasSmsService } from './service.ts';
import { type SmsRefusal, TEXTING_COUNTRIES, type TextingCountry } from './wire.ts';

/** What code needs to send texts, in a request or in a scheduled run. */
export interface Texting {
  server: Server;
  env: Env;
}

interface SmsSender {
  step: string;
  phone_number: string | null;
  sandbox: boolean;
  reminders_enabled: boolean;
}

export interface TextingBusiness {
  id: string;
  country: TextingCountry;
  tzid: string | null;
  business_name: string | null;
  phone: string | null;
  sender: SmsSender | null;
}

export const smsRefusal = (code: SmsRefusal | 'au_number_missing') => new Refusal(code);

/** Refuses a business outside `TEXTING_COUNTRIES`, or if the project has no SMS service. */
export async function textingBusiness({ server, env }: Texting, id: string): Promise<TextingBusiness> {
  const sender = 'sender:sms_senders(step, phone_number, sandbox, reminders_enabled)';
  const read = server
    .from('profiles')
    .select(`id, country, tzid, business_name, phone, ${sender}`)
    .eq('id', id);
  const data = (await read.single().throwOnError()).data as TextingBusiness;
  if (!TEXTING_COUNTRIES.includes(data.country)) throw smsRefusal('not_us');
  if (!hasSmsService(env)) throw smsRefusal('feature_off');
  return data;
}

/** Every text names the business. In the US it also has to say how to reach the business. */
export function requireSignerDetails({ business_name, phone, country }: TextingBusiness): void {
  if (!business_name?.trim()) throw smsRefusal('no_business_name');
  if (country === 'US' && !phone?.trim()) throw smsRefusal('no_contact_phone');
}

export interface Balance {
  usage: { month: string; sent: number; used: number; limit: number; left: number };
  packs: { left: number; expires_at: string | null; waiting: number };
}

export const balanceOf = async ({ server }: Texting, businessId: string): Promise<Balance> =>
  (await server.rpc('sms_balance', { p_business_id: businessId }).throwOnError()).data;

export interface TextingCaller extends Texting {
  business: TextingBusiness;
  isOwner: boolean;
}

const OWN_CODES = new Map<string, SmsRefusal>([
  ['not_signed_in', 'unauthorized'],
  ['invalid_request', 'bad_request'],
  ['too_large', 'bad_request'],
  ['client_not_found', 'no_client'],
  ['job_not_found', 'bad_request'],
  ['invoice_not_found', 'bad_request'],
]);

/** A texting function for the owner and the office. It answers `{ok: true, …}` or `{ok: false, error}`, with status 200. */
export const textingHandler =
  (work: (request: Request, caller: TextingCaller) => Promise<object>): Handler =>
  async (request, env) => {
    try {
      const caller = await callerOf(request, { server: serverClient(env), env });
      return Response.json({ ok: true, ...(await work(request, caller)) });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return Response.json({ ok: false, error: OWN_CODES.get(error.code) ?? error.code });
    }
  };

async function callerOf(request: Request, texting: Texting): Promise<TextingCaller> {
  const user_id = await signedInCaller(request, texting.server);
  const membership = await shownMembership(texting.server, user_id);
  if (!isStaff(membership)) throw smsRefusal('forbidden');
  const business = await textingBusiness(texting, membership.business_id);
  return { ...texting, business, isOwner: business.id === user_id };
}
