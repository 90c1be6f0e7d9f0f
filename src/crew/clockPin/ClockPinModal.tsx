import { useRef, useState } from 'react';
import { ModalLayer } from '@/platform/layers';
import { PinPad, type PinPadProps } from './PinPad';
import type { Attempts } from './usePinEntry';

interface Props extends PinPadProps {
  visible: boolean;
}

/** Asks for a member's four-digit clock PIN, or lets one be chosen. It doesn't close itself. */
export function ClockPinModal({ visible, ...pad }: Props) {
  const { title, externalError, onClose } = pad;
  // Kept while the pad is closed: otherwise each opening would give five more tries.
  const attempts = useRef<Attempts>({ misses: 0, lockedUntil: 0 });

  const [seen, setSeen] = useState({ visible, externalError, round: 0 });
  if (seen.visible !== visible || seen.externalError !== externalError) {
    const startsAgain = visible && (!seen.visible || !!externalError);
    setSeen({ visible, externalError, round: seen.round + (startsAgain ? 1 : 0) });
  }

  return (
    <ModalLayer
      transparent
      visible={visible}
      animationType="fade"
      aria-label={title}
      onRequestClose={onClose}
    >
      <PinPad key={seen.round} {...pad} isOpen={visible} attempts={attempts} />
    </ModalLayer>
  );
}
