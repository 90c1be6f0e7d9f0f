import { mayHaveGone, sendServerSms } from '../serverSms';

export type ServerTextOutcome =
  | 'sent'
  /** Waits for the chosen time. */
  | 'scheduled'
  /** Asked for now, but held until texting is allowed. */
  | 'held'
  /** Waits for credits. */
  | 'waiting'
  /** Waits for the next day, as a new business can text only so many clients a day. */
  | 'nextDay'
  /** `smsReasonText` puts the reason into words. */
  | { reason: string };

/** Has the backend send a text, and returns the outcome. */
export async function sendServerText(text: Parameters<typeof sendServerSms>[0]): Promise<ServerTextOutcome> {
  const answer = await sendServerSms(text);
  // The message for "network" says to try again. With the next try's new key, the client could get the text twice.
  if (!answer.ok) return { reason: mayHaveGone(answer.error) ? 'unconfirmed' : answer.error };
  if (answer.awaitingCredits) return 'waiting';
  if (answer.awaitingDay) return 'nextDay';
  if (answer.status === 'scheduled') return text.sendAfter ? 'scheduled' : 'held';
  return 'sent';
}
