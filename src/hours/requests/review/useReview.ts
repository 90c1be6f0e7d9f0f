/*
 * Holds the state of one hours request under review: its record, the typed reason, and a decision
 * whose outcome is unknown. `open` first restores a stored decision and then loads the current
 * record. `approve`, `decline` and `retry` all go through `send`, which calls the backend, shows
 * its answer and then awaits `onDecided`.
 */
import { useRef, useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import type { TextKey } from '@/i18n/messages';
import {
  decideHoursRequest,
  fetchHoursRequestCurrent,
  getHoursDecisionIntent,
  type HoursDecisionIntent,
} from '../decisions';
import type { HoursRequest } from '../types';

type Decision = Pick<HoursDecisionIntent, 'action' | 'reason'>;

/** The request that the owner reviews, with the present state of its record. */
export function useReview(onDecided: () => Promise<void>) {
  const [request, setRequest] = useState<HoursRequest | null>(null);
  const [record, setRecord] = useState<'loading' | 'failed' | 'known'>('loading');
  const [reason, setReason] = useState('');
  /** A decision that may not have arrived. Only the same one can be sent again. */
  const [unconfirmed, setUnconfirmed] = useState<Decision | null>(null);
  const [message, setMessage] = useState<TextKey | null>(null);
  const [isDeciding, whileDeciding] = useBusy();
  const openings = useRef(0);

  async function open(next: HoursRequest): Promise<void> {
    // `close` raises this number too. A mismatch after a wait means that the answer belongs to an
    // opening that is over, so it is dropped.
    const opening = ++openings.current;
    setRequest(next);
    setRecord('loading');
    setReason('');
    setUnconfirmed(null);
    setMessage(null);
    try {
      const intent = await getHoursDecisionIntent(next.id);
      if (opening !== openings.current) return;
      // The stored reason comes back with the action, so that `retry` can repeat the decision
      // unchanged.
      if (intent) {
        setUnconfirmed(intent);
        setReason(intent.reason);
        setMessage('crewHours.decisionUnconfirmed');
      }
      const current = await fetchHoursRequestCurrent(next);
      if (opening !== openings.current) return;
      setRequest(current);
      setRecord('known');
    } catch {
      if (opening !== openings.current) return;
      setRecord('failed');
    }
  }

  const send = (asked: HoursRequest, decision: Decision) =>
    whileDeciding(async () => {
      // Set before the call: a failure then leaves the decision in place for `retry`, and only an
      // answer clears it.
      setUnconfirmed(decision);
      setMessage(null);
      let decided;
      try {
        decided = await decideHoursRequest(asked, decision.action, decision.reason);
      } catch {
        setMessage('crewHours.decisionUnconfirmed');
        return;
      }
      setRequest(decided);
      setUnconfirmed(null);
      if (decided.conflict) setMessage('crewHours.recordChanged');
      await onDecided();
    });

  return {
    request,
    record,
    reason,
    unconfirmed,
    message,
    isDeciding,
    open,
    close: () => {
      // `send` doesn't compare openings, so its answer would put a closed request back on the
      // screen.
      if (isDeciding) return;
      openings.current += 1;
      setRequest(null);
    },
    changeReason: (text: string) => {
      setReason(text);
      setMessage(null);
    },
    approve: (asked: HoursRequest) => void send(asked, { action: 'approved', reason: reason.trim() }),
    decline: (asked: HoursRequest) => {
      // A reason of blanks trims to nothing and isn't sent. An approval may go without one.
      if (reason.trim()) void send(asked, { action: 'rejected', reason: reason.trim() });
      else setMessage('crewHours.declineReasonRequired');
    },
    /** Sends the same decision again. Whether the record has changed needs no check here, as the backend checks it. */
    retry: (asked: HoursRequest, decision: Decision) => void send(asked, decision),
  };
}

export type Review = ReturnType<typeof useReview>;
