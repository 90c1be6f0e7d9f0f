import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { Platform, View, type ModalProps } from 'react-native';

const LEAVING_MS = 100;
let leaving = 0;

/** On iOS, a modal takes a while to close, and another that opens meanwhile is lost. Android has neither fault. */
export default function Modal({ visible = true, onShow, onDismiss, children, ...props }: ModalProps) {
  const isMounted = useRef(true);
  useEffect(() => () => void (isMounted.current = false), []);
  const tellShown = useEffectEvent(() => void onShow?.(undefined as never));
  const tellGone = useEffectEvent(() => isMounted.current && onDismiss?.());

  useLayoutEffect(() => {
    if (!visible) return;
    if (leaving) console.error('A modal opened while another was leaving: iOS would never show it.');
    tellShown();
    if (Platform.OS !== 'ios') return;
    return () => {
      leaving += 1;
      setTimeout(() => {
        leaving -= 1;
        tellGone();
      }, LEAVING_MS);
    };
  }, [visible]);

  return visible ? <View aria-label={props['aria-label']}>{children}</View> : null;
}
