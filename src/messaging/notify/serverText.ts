import { mayHaveGone, sendServerSms } from '../serverSms';

export type ServerTextOutcome =
  | 'sent'
  /** Waits for the chosen time. */
  | 'scheduled'
  /** Waits for the hours in which texting is allowed. */
  | 'held'
  /** Waits for credits. */
  | 'waiting'
  /** Waits, as a new business has a daily limit. */
  | 'nextDay'
  /** `smsReasonText` puts the reason into words. */
  | { reason: string };

export async function sendServerText(text: Parameters<typeof sendServerSms>[0]): Promise<ServerTextOutcome> {
  const answer = await sendServerSms(text);
  // If no answer came, the client may have the text already. The reason can't be "network" then: its words tell the
  // user to try again, and the client could get the text twice.
  if (!answer.ok) return { reason: mayHaveGone(answer.error) ? 'unconfirmed' : answer.error };
  if (answer.awaitingCredits) return 'waiting';
  if (answer.awaitingDay) return 'nextDay';
  if (answer.status === 'scheduled') return text.sendAfter ? 'scheduled' : 'held';
  return 'sent';
}
