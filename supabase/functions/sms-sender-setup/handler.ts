import { z } from 'zod';
import { bodyOf } from '../_shared/answer.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import { packOffer } from '../_shared/sms/packs.ts';
import {
  balanceOf,
  requireSignerDetails,
  smsRefusal,
  type Texting,
  type TextingBusiness,
  textingBusiness,
  type TextingCaller,
  textingHandler,
} from '../_shared/sms/texting.ts';

const Order = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['status', 'refresh']) }),
  z.object({ action: z.literal('start'), form: z.record(z.string(), z.json()).optional() }),
  z.object({ action: z.literal('settings'), reminders_enabled: z.boolean().optional() }),
]);

const MOST_BYTES = 16 * 1024;

/** Returns the state of a business's texting. The owner also turns it on here, and changes its settings. */
export const handler = textingHandler(async (request, caller) => {
  const order = await bodyOf(request, Order, MOST_BYTES);
  if (order.action === 'status') return statusOf(caller, caller.business);
  if (!caller.isOwner) throw smsRefusal('forbidden');
  if (order.action === 'start') await start(caller, order.form);
  if (order.action === 'settings') await saveSettings(caller, order.reminders_enabled);
  return statusOf(caller, await textingBusiness(caller, caller.business.id));
});

/** The country's shared number is registered with the carriers already, so there is nothing to wait for. */
async function start({ server, env, business }: TextingCaller, form?: object): Promise<void> {
  const { id: user_id, country, sender } = business;
  // We have turned this business away.
  if (sender?.step === 'rejected') throw smsRefusal('sender_not_approved');
  requireSignerDetails(business);
  const phone_number = env(`SMS_NUMBER_${country}`);
  if (!phone_number) throw smsRefusal(country === 'AU' ? 'au_number_missing' : 'not_configured');
  await server
    .from('sms_senders')
    .upsert({ user_id, country, phone_number, form, step: 'approved' })
    .throwOnError();
}

async function saveSettings({ server, business }: TextingCaller, reminders_enabled?: boolean): Promise<void> {
  if (!business.sender) throw smsRefusal('no_sender');
  if (reminders_enabled === undefined) return;
  await server.from('sms_senders').update({ reminders_enabled }).eq('user_id', business.id).throwOnError();
}

async function statusOf(texting: Texting, business: TextingBusiness) {
  const { country, sender, business_name, phone } = business;
  const { usage, packs } = await balanceOf(texting, business.id);
  const pack_offer = packOffer(texting.env, country);
  return {
    step: sender?.step ?? 'not_started',
    country,
    sender,
    usage,
    packs: { ...packs, last_day: packs.expires_at && businessDayOf(business, new Date(packs.expires_at)) },
    pack_offer,
    topup_available: !!pack_offer && sender?.step === 'approved',
    needs_business_name: !business_name?.trim(),
    prefill: { business_name, phone },
  };
}
