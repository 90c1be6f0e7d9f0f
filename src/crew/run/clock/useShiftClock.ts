import { useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { confirmDialog } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { formatElapsedSince } from '@/jobs/job';
import { confirmWithBiometrics } from '@/invoicing/charging/confirmCharge';
import type { CrewStore } from '../crewStore';
import type { ShiftClock } from './shiftClock';

interface PinRequest {
  title: string;
  subtitle?: string;
  pass: () => void;
}

const TEXTS = {
  in: {
    question: 'crew.clockInQuestion',
    prompt: 'crew.confirmClockIn',
    records: 'crew.recordsShiftStart',
    action: 'crew.clockInAction',
  },
  out: {
    question: 'crew.clockOutQuestion',
    prompt: 'crew.confirmClockOut',
    records: 'crew.recordsShiftEnd',
    action: 'crew.clockOutAction',
  },
} as const;

/** Confirms each clock-in and clock-out by the phone's lock, else the member's clock PIN, else a plain question. */
export function useShiftClock(store: CrewStore, clock: ShiftClock, today: string) {
  // The pad still shows these texts while it fades out.
  const [pinRequest, setPinRequest] = useState<PinRequest>();
  const [isPinAsked, setIsPinAsked] = useState(false);

  async function confirmClockAction(kind: 'in' | 'out', pass: () => void, subtitle?: string): Promise<void> {
    const texts = TEXTS[kind];
    const title = t(texts.question);
    const check = await confirmWithBiometrics(t(texts.prompt));
    if (check === 'passed') pass();
    if (check !== 'unavailable') return;

    if (store.get().pinHash) {
      setPinRequest({ title, subtitle, pass });
      setIsPinAsked(true);
      return;
    }
    const message = [subtitle, t(texts.records)].filter(Boolean).join('\n\n');
    if (await confirmDialog({ title, message, confirmText: t(texts.action) })) pass();
  }

  const requestClockIn = useOneAtATime(() => confirmClockAction('in', () => void clock.clockIn(today)));
  const requestClockOut = useOneAtATime(() => {
    const duration = formatElapsedSince(store.get().entry?.clock_in);
    const subtitle = duration ? t('crew.shiftSoFar', { duration }) : undefined;
    return confirmClockAction('out', () => void clock.clockOut(today), subtitle);
  });

  return {
    requestClockIn,
    requestClockOut,
    /** The props of the PIN pad. */
    pin: {
      visible: isPinAsked,
      mode: 'verify' as const,
      title: pinRequest?.title ?? t('common.confirm'),
      subtitle: pinRequest?.subtitle,
      salt: getCachedUserId() ?? '',
      pinHash: store.get().pinHash,
      onClose: () => setIsPinAsked(false),
      onSuccess(): void {
        setIsPinAsked(false);
        pinRequest?.pass();
      },
    },
  };
}
