import type { Wording } from './phoneWording';
import type { PickedTime, SendLaterOption } from './sendLater';
import type { Channel, MessageKind, NotifyClient, NotifyOutcome, NotifyVisit, PhoneText } from './types';

/** What the user has chosen in the notify wizard. */
export interface NoticePlan extends Wording {
  /** The ticked visits, also those that are left out for their time. None when clients were ticked. */
  visits: readonly NotifyVisit[];
  /** The ticked clients, who get the user's own words. None when visits were ticked. */
  clients: readonly NotifyClient[];
  kind: MessageKind;
  choice: SendLaterOption;
  picked: PickedTime | null;
  /** The business's. */
  zone: string;
  channel: Channel;
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
  /** The backend sends the texts; otherwise the user does, from the phone. */
  isServerRoute: boolean;
}

export interface NoticesSent {
  outcome: NotifyOutcome;
  /** For the user to open one by one. */
  phoneTexts: PhoneText[];
}

export async function sendNotices(plan: NoticePlan): Promise<NoticesSent> {
  throw new Error(`Not built yet: ${plan.kind}`);
}

/** Hands a text to the phone's own app, where the user sends it. */
export async function openPhoneText(text: PhoneText): Promise<void> {
  throw new Error(`Not built yet: ${text.name}`);
}
