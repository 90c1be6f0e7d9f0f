import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { getServerSmsUnavailable, serverSmsAvailableHere } from './serverSms';
import { callSms } from './serverSmsCall';

// Reads the texts for the bell: unread replies, failed texts, and texts that wait for credits or the next day. Nothing
// here throws.

const MOST_ROWS = 50;
/** More than the bell's badge can show */
const MOST_COUNTED = 200;
const REPLY = { direction: 'in', kind: 'reply' } as const;

const unread = <Columns extends string>(businessId: string, columns: Columns) =>
  getClient()
    .from('sms_messages')
    .select(columns)
    .match({ user_id: businessId })
    .is('read_at', null)
    .not('client_id', 'is', null)
    .order('created_at', { ascending: false })
    .limit(MOST_ROWS);

interface TextsNeedingYou {
  replies: number;
  failed: number;
  /** The client to whom the bell leads: their text has failed, or waits for credits or for the next day. */
  clientId: string | null;
}

/** Null if unknown, or if texting isn't offered here. */
export async function countSmsNeedsYou(businessId: string): Promise<TextsNeedingYou | null> {
  if (!serverSmsAvailableHere()) return null;
  if (getServerSmsUnavailable() === 'not_open') return { replies: 0, failed: 0, clientId: null };
  // One request, as this runs at each start of the app.
  const texts = await dataOf(
    unread(businessId, 'client_id, direction, status')
      .or(
        'and(direction.eq.in,kind.eq.reply),' +
          'and(direction.eq.out,status.in.(failed,undelivered),surfaced_at.not.is.null),' +
          'and(direction.eq.out,status.eq.scheduled,send_after.is.null)',
      )
      .limit(MOST_COUNTED),
  ).catch(() => null);
  if (!texts) return null;

  const failed = texts.filter(({ direction }) => direction === 'out');
  // Failed texts come first. A text that still waits can't be marked as read, so the bell would keep leading to its
  // client.
  const newest = failed.find(({ status }) => status !== 'scheduled') ?? failed[0];
  return {
    replies: texts.length - failed.length,
    failed: failed.length,
    clientId: newest?.client_id ?? null,
  };
}

export interface UnreadSmsReply {
  id: string;
  clientId: string;
  clientName: string | null;
  body: string;
  at: string;
}

/** Newest first. Null when they can't be read. */
export async function fetchUnreadSmsReplies(businessId: string): Promise<UnreadSmsReply[] | null> {
  if (!serverSmsAvailableHere()) return [];
  const columns = 'id, client_id, body, created_at, clients!sms_messages_client_id_fkey(name)';
  const rows = await dataOf(unread(businessId, columns).match(REPLY)).catch(() => null);
  return (
    rows &&
    rows.map(({ id, client_id, clients, body, created_at }) => ({
      id,
      clientId: client_id!,
      clientName: clients?.name.trim() || null,
      body,
      at: created_at,
    }))
  );
}

/** `until` is the `created_at` of the newest text that was shown. Newer texts stay unread. */
export async function markSmsRead(clientId: string, until?: string): Promise<void> {
  if (serverSmsAvailableHere())
    await callSms('sms-send', { action: 'mark_read', client_id: clientId, until });
}
