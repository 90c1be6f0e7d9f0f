import { z } from 'zod';
import type { NoticeTap } from '@/platform/push/types';
import { REGIONS } from '../../../supabase/functions/_shared/regions';

export const BANK_FEED_PAID_CATEGORY = 'bank_feed_paid';
export const UNDO_ACTION = 'undo';

export type Destination =
  | { to: 'headHome' | 'supportThread' | 'whatsNew' }
  | { to: 'page'; url: string }
  | { to: 'clientMessages'; clientId: string }
  | { to: 'screen'; name: string; params?: object };

const text = z.string().optional().catch(undefined);

// Any colleague can send a notice with any data. A field of the wrong type counts as missing.
const NoticeData = z
  .object({
    type: text,
    screen: text,
    url: text,
    txnId: z.string().min(1).max(90).optional().catch(undefined),
    params: z
      .record(z.string(), z.union([z.string(), z.number(), z.boolean(), z.null()]))
      .optional()
      .catch(undefined),
  })
  .catch({});

/** Where a tap on a notice leads; null for nowhere. */
export function destinationOf(tap: Pick<NoticeTap, 'action' | 'data'>, siteUrl: string): Destination | null {
  const { type, screen, url, txnId, params } = NoticeData.parse(tap.data);
  const clientId = z.guid().safeParse(params?.clientId).data;

  if (type === 'head_home') return { to: 'headHome' };
  if (type === 'support_reply') return { to: 'supportThread' };
  if (type === 'sms_reply') return clientId ? { to: 'clientMessages', clientId } : null;
  if (type === 'support_admin') return { to: 'page', url: supportPage(siteUrl, url) };
  if (type === BANK_FEED_PAID_CATEGORY && tap.action === UNDO_ACTION && txnId) {
    return { to: 'screen', name: 'JobHistory', params: { tab: 'payments', focus: `undo:${txnId}` } };
  }
  if (screen === 'WhatsNew') return { to: 'whatsNew' };
  // ClientDetails can't open without its client.
  if (!screen || (screen === 'ClientDetails' && !clientId)) return null;
  return { to: 'screen', name: screen, params };
}

const CONVERSATION = new RegExp(`^\\?c=(?:${REGIONS.join('|')}):(.*)$`, 'i');

/** A notice may choose a conversation on our support page, but never another page. */
function supportPage(siteUrl: string, asked = ''): string {
  const page = `${siteUrl}/admin/support`;
  const [, conversation] = CONVERSATION.exec(asked.slice(page.length)) ?? [];
  return asked.startsWith(page) && z.guid().safeParse(conversation).success ? asked : page;
}
