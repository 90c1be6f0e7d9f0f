import { type RefObject, useEffect, useRef, useState } from 'react';
import { t } from '@/i18n/messages';
import { hashPin } from './hashPin';

export const PIN_LENGTH = 4;
const MISSES_ALLOWED = 5;
const LOCK_MS = 60_000;
/** Long enough to see the last dot fill. */
const SUBMIT_AFTER_MS = 120;

export interface Attempts {
  misses: number;
  lockedUntil: number;
}

export interface PinRequest {
  /** "verify" compares the typed PIN with `pinHash`. "set" asks for a new PIN, twice. */
  mode: 'verify' | 'set';
  /** The user id of the member whose PIN it is. */
  salt: string;
  pinHash?: string | null;
  onSuccess?: () => void;
  /** Called when the same PIN was typed twice. */
  onSet?: (pin: string, hash: string) => void;
}

interface Opening {
  isOpen: boolean;
  attempts: RefObject<Attempts>;
  /** Shown until the first key. */
  firstError?: string | null;
}

export function usePinEntry(request: PinRequest, { isOpen, attempts, firstError = null }: Opening) {
  const { mode, salt, pinHash, onSuccess, onSet } = request;
  const [typedCount, setTypedCount] = useState(0);
  const [firstPin, setFirstPin] = useState<string | null>(null);
  const [error, setError] = useState(firstError);
  // Quick fingers type the next digit before the pad is drawn anew.
  const typed = useRef('');
  const isChecking = useRef(false);
  const isStillOpen = useRef(false);
  useEffect(() => {
    isStillOpen.current = isOpen;
    return () => void (isStillOpen.current = false);
  }, [isOpen]);

  function setTyped(digits: string): void {
    typed.current = digits;
    setTypedCount(digits.length);
  }

  function startAgain(message: string | null): void {
    setTyped('');
    setError(message);
  }

  async function choose(pin: string): Promise<void> {
    if (firstPin === null) {
      setFirstPin(pin);
      return startAgain(null);
    }
    if (firstPin !== pin) {
      setFirstPin(null);
      return startAgain(t('timesheets.pinMismatch'));
    }
    // Takes no more digits: the caller saves the PIN now, and then closes the pad or restarts it.
    isChecking.current = true;
    const hash = await hashPin(pin, salt);
    if (isStillOpen.current) onSet?.(pin, hash);
  }

  async function verify(pin: string): Promise<void> {
    if (Date.now() < attempts.current.lockedUntil) return startAgain(t('timesheets.pinTooManyTries'));
    isChecking.current = true;
    const hash = await hashPin(pin, salt).finally(() => (isChecking.current = false));
    if (!isStillOpen.current) return;
    const isRight = !!pinHash && hash === pinHash;
    const misses = isRight ? 0 : attempts.current.misses + 1;
    const isLocked = misses === MISSES_ALLOWED;
    attempts.current = isLocked
      ? { misses: 0, lockedUntil: Date.now() + LOCK_MS }
      : { misses, lockedUntil: 0 };
    if (isRight) onSuccess?.();
    else startAgain(t(isLocked ? 'timesheets.pinTooManyTries' : 'timesheets.pinIncorrect'));
  }

  function pressDigit(digit: string): void {
    if (isChecking.current) return;
    setError(null);
    if (typed.current.length === PIN_LENGTH) return;
    const pin = typed.current + digit;
    setTyped(pin);
    if (pin.length < PIN_LENGTH) return;
    setTimeout(() => {
      if (isStillOpen.current) void (mode === 'set' ? choose(pin) : verify(pin));
    }, SUBMIT_AFTER_MS);
  }

  function pressBackspace(): void {
    setError(null);
    setTyped(typed.current.slice(0, -1));
  }

  return { typedCount, isConfirming: firstPin !== null, error, pressDigit, pressBackspace };
}
