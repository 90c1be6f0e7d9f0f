/*
 * Offers to switch mileage on and follows that request to its outcome. `turnOn` runs the enabling
 * steps, and its result either ends the offer through `onDone`, returns the card to its first
 * state, or leaves it showing what is still needed. While it waits for a permission, every return
 * to the app resumes the check. `buttonsOf` derives the text and both buttons from the state
 * alone.
 */
import { useEffect, useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { toastError, toastSuccess } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { FirstJobGuideCard } from '@/app/firstRun/guide';
import { onAppStateChange } from '@/platform/appState';
import { links } from '@/platform/links';
import type { MileageEnableResult } from '@/utils/mileage/enableMileage';
import { useMileageEnable } from './useMileageEnable';
import type { MileageOfferOutcome } from './useMileageOffer';

interface Props {
  /** For "Not now" to the offer. If the card later asks for a permission, "Not now" calls `onDone`. */
  onDismiss: () => void;
  onDone: (outcome: MileageOfferOutcome) => void;
  onOpenMileage: () => void;
}

/**
 * Only results that the card has to keep showing become states. The others finish the offer or
 * lead back to `offer`.
 */
type CardState =
  | { kind: 'offer' | 'working' }
  | Extract<MileageEnableResult, { kind: 'lookup_only' | 'needs_settings' }>;

const OFFER: CardState = { kind: 'offer' };

export function MileageOfferCard({ onDismiss, onDone, onOpenMileage }: Props) {
  const [state, setState] = useState(OFFER);
  const { run, resume, sheet } = useMileageEnable();

  function finish(): void {
    toastSuccess(t('mileage.offerOnToast'));
    onDone('on');
  }

  // Further taps are ignored while a run is pending, so the button can keep this action in the
  // `working` state.
  const turnOn = useOneAtATime(async () => {
    setState({ kind: 'working' });
    const result = await run();
    switch (result.kind) {
      case 'on':
        return finish();
      case 'not_eligible':
        return onDone('not_eligible');
      case 'lookup_only':
      case 'needs_settings':
        return setState(result);
      case 'failed':
        toastError(t('mileage.saveFailed'));
        return setState(OFFER);
      case 'declined':
        return setState(OFFER);
    }
  });

  const goOn = useOneAtATime(async () => {
    const result = await resume();
    // Any other result leaves the card as it is, still waiting for the next return to the app.
    if (result.kind === 'on') finish();
    else if (result.kind === 'needs_settings') setState(result);
  });
  // Reads the current state on each call, while its stable identity spares the effect below from
  // subscribing again on every render.
  const onReturn = useStableCallback(() => state.kind === 'needs_settings' && void goOn());
  useEffect(() => onAppStateChange((appState) => appState === 'active' && onReturn()), [onReturn]);

  return (
    <>
      <FirstJobGuideCard title={t('mileage.offerTitle')} {...buttonsOf(state)} />
      {sheet}
    </>
  );

  function buttonsOf(card: CardState) {
    const notNow = t('mileage.offerNotNow');
    switch (card.kind) {
      case 'lookup_only':
        return {
          body: t('mileage.offerLookupOnly'),
          skipLabel: t('mileage.offerGotIt'),
          onSkip: () => onDone('lookup_only'),
          actionLabel: t('mileage.offerOpenMileage'),
          action() {
            // The outcome is reported before the log opens, and it differs from the one for "Got
            // it", so the owner can tell the two apart.
            onDone('lookup_only_open');
            onOpenMileage();
          },
        };
      case 'needs_settings':
        return {
          body: t(card.permission === 'denied' ? 'mileage.offerNeedsLocation' : 'mileage.offerNeedsAlways'),
          skipLabel: notNow,
          onSkip: () => onDone('needs_settings_later'),
          actionLabel: t('mileage.openSettings'),
          // A failure to open the settings is swallowed, and the card stays for another try.
          action: () => void links.openSettings().catch(() => {}),
        };
      case 'offer':
      case 'working':
        return {
          body: t('mileage.offerBody'),
          skipLabel: notNow,
          onSkip: onDismiss,
          actionLabel: t(card.kind === 'working' ? 'mileage.offerWorking' : 'mileage.offerTurnOn'),
          action: turnOn,
        };
    }
  }
}
