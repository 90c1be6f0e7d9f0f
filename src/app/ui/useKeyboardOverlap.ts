import { useCallback, useContext, useEffect, useRef, useState, type RefObject } from 'react';
import type { HostInstance } from 'react-native';
import { watchKeyboard } from '@/platform/keyboard';
import { ModalTopOffset } from '@/platform/layers/modalTopOffset';
import { computeKeyboardOverlap } from './keyboardGeometry';
import { laterChecks } from './laterChecks';

/** Follows the keyboard. Call `remeasure` when the view's layout changes. */
export function useKeyboardOverlap(view: RefObject<HostInstance | null>, gap = 0) {
  const [overlap, setOverlap] = useState(0);
  const keyboardTop = useRef<number>(undefined);
  const [checks] = useState(laterChecks);
  const modalTop = useContext(ModalTopOffset);

  const remeasure = useCallback(() => {
    if (keyboardTop.current === undefined) return;
    const settle = (_x: number, top: number, _width: number, height: number) => {
      // The keyboard may have gone meanwhile.
      if (keyboardTop.current === undefined) return;
      setOverlap(computeKeyboardOverlap(modalTop.current + top, height, keyboardTop.current, gap));
    };
    if (!view.current) {
      setOverlap(0);
      return;
    }
    view.current.measureInWindow((x, top, width, height) => {
      if (height > 0) settle(x, top, width, height);
      // Not laid out yet.
      else checks.atNextFrame(() => view.current?.measureInWindow(settle));
    });
  }, [view, gap, checks, modalTop]);

  useEffect(() => {
    const stop = watchKeyboard((change) => {
      checks.cancel();
      if (change.phase === 'hidden' || !Number.isFinite(change.top)) {
        keyboardTop.current = undefined;
        setOverlap(0);
        return;
      }
      keyboardTop.current = change.top;
      checks.atNextFrame(remeasure);
      checks.after([90, 250, 600], remeasure);
    });
    return () => {
      checks.cancel();
      stop();
    };
  }, [checks, remeasure]);

  return { overlap, remeasure };
}
