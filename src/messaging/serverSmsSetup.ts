import { getCachedBusinessId } from '@/core/identity';
import { publishSmsStatus } from './serverSms';
import { RefusalAnswer, type ServerSmsStatus, StatusAnswer } from './serverSmsAnswers';
import { callSms } from './serverSmsCall';

// How the owner turns texts on in the settings. Nothing here throws.

export type SmsSetupResult =
  | { ok: true; status: ServerSmsStatus }
  /** `fields`: the fields of the form that were refused. */
  | { ok: false; error: string; fields?: unknown[] };

async function setUp(body: object): Promise<SmsSetupResult> {
  const businessId = getCachedBusinessId();
  const reply = await callSms('sms-sender-setup', body);
  if (reply?.status !== 200) return { ok: false, error: 'network' };
  const status = StatusAnswer.safeParse(reply.answer).data;
  if (!status) {
    const { error, fields } = RefusalAnswer.parse(reply.answer);
    return { ok: false, error: error ?? 'internal', fields };
  }
  publishSmsStatus(businessId, status);
  return { ok: true, status };
}

export const startSmsSetup = (form: Record<string, unknown>) => setUp({ action: 'start', form });
export const adoptSharedSmsNumber = () => setUp({ action: 'start' });
export const refreshSmsSetup = () => setUp({ action: 'refresh' });
export const saveSmsSettings = (settings: { reminders_enabled?: boolean }) =>
  setUp({ ...settings, action: 'settings' });
