import { useNeedsYou } from '@/app/attention/needsYou';
import { useLoad } from '@/app/ui/useLoad';
import { useOnScreenReturn } from '@/app/ui/useOnScreenReturn';
import { getCachedBusinessId } from '@/core/identity';
import { fetchUnreadSmsReplies } from '../smsInboxData';

/** The clients' newest unread replies, read whenever the screen comes to the front. */
export function useUnreadReplies() {
  // An opened conversation is marked as read a moment later. So the list also reloads when the bell's count changes.
  const { smsReplies } = useNeedsYou().counts;
  const { latest, failure, reload } = useLoad(async () => {
    const businessId = getCachedBusinessId();
    const replies = businessId ? await fetchUnreadSmsReplies(businessId) : [];
    if (!replies) throw new Error('The replies could not be read');
    return replies;
    // eslint-disable-next-line react/exhaustive-deps -- each new count asks again
  }, [smsReplies]);
  useOnScreenReturn(reload);
  return { replies: latest, hasFailed: !!failure, reload };
}
