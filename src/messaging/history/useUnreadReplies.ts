import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef, useState } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { getCachedBusinessId } from '@/core/identity';
import { fetchUnreadSmsReplies, type UnreadSmsReply } from '../smsInboxData';

interface Replies {
  /** Missing until the first answer. */
  replies?: UnreadSmsReply[];
  hasFailed: boolean;
}

/** The clients' newest unread replies, read whenever the screen comes to the front. */
export function useUnreadReplies() {
  const [state, setState] = useState<Replies>({ hasFailed: false });
  const loads = useRef(0);

  const reload = useCallback(async (): Promise<void> => {
    const load = ++loads.current;
    const businessId = getCachedBusinessId();
    const found = businessId ? await fetchUnreadSmsReplies(businessId) : [];
    if (load !== loads.current) return;
    setState(({ replies }) => ({ replies: found ?? replies, hasFailed: !found }));
  }, []);

  // An opened conversation is marked as read a moment later. So the list also reloads when the bell's count changes.
  const { smsReplies } = useNeedsYou().counts;
  // eslint-disable-next-line react/exhaustive-deps -- each new count asks again
  useFocusEffect(useCallback(() => void reload(), [reload, smsReplies]));
  return { ...state, reload };
}
