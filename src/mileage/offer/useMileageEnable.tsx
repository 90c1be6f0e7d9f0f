import { useEffect, useRef, useState } from 'react';
import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { type EnableDialogs, enableMileage, resumeMileageEnable } from '@/utils/mileage/enableMileage';
import { MileageRecorderDisclosure } from './MileageRecorderDisclosure';

type Answer = (isAccepted: boolean) => void;

const batteryPrompt = (): Promise<boolean> =>
  confirmDialog({
    title: t('mileage.batteryTitle'),
    message: t('mileage.batteryBody'),
    confirmText: t('mileage.openSettings'),
    cancelText: t('mileage.offerNotNow'),
  });

/** Switches mileage on with the user's consent. The caller's screen must render `sheet`. */
export function useMileageEnable() {
  const [isAsking, setIsAsking] = useState(false);
  const [withAutoTimer, setWithAutoTimer] = useState(false);
  const pending = useRef<Answer>(undefined);

  const [dialogs] = useState((): EnableDialogs => {
    const disclosure: EnableDialogs['disclosure'] = (options) =>
      new Promise((answer) => {
        pending.current?.(false);
        pending.current = answer;
        setWithAutoTimer(options.withAutoTimer);
        setIsAsking(true);
      });
    return { disclosure, batteryPrompt };
  });

  const answer: Answer = (isAccepted) => {
    const settle = pending.current;
    pending.current = undefined;
    setIsAsking(false);
    settle?.(isAccepted);
  };

  // When the screen unmounts, the open question counts as declined: otherwise the switch-on would never end.
  useEffect(() => () => pending.current?.(false), []);

  return {
    run: () => enableMileage(dialogs),
    /** Continues once the owner is back from the system settings. */
    resume: () => resumeMileageEnable(dialogs),
    sheet: (
      <MileageRecorderDisclosure
        visible={isAsking}
        withAutoTimer={withAutoTimer}
        onAccept={() => answer(true)}
        onDecline={() => answer(false)}
      />
    ),
  };
}
