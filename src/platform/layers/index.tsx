import { createContext, useContext, useEffect, useRef } from 'react';
import { Modal, Platform, ToastAndroid } from 'react-native';
import { FullWindowOverlay } from 'react-native-screens';
import type { ModalLayer as Layer, Overlay as OverlayType } from './types';

/** For modals that may open while a screen shows another: iOS refuses that to the usual ones. */
export const OverOtherModals = createContext(false);

let openModals = 0;

export const ModalLayer: Layer = (props) => {
  const { visible = true, onDismiss } = props;
  const isOverOthers = useContext(OverOtherModals) && Platform.OS === 'ios';
  const wasVisible = useRef(false);
  const tellsItself = Platform.OS === 'ios' && !isOverOthers;

  useEffect(() => {
    if (visible) {
      openModals += 1;
      wasVisible.current = true;
      return () => void (openModals -= 1);
    }
    if (wasVisible.current && !tellsItself) onDismiss?.();
    wasVisible.current = false;
    // eslint-disable-next-line react/exhaustive-deps -- only closing counts, whoever listens by then
  }, [visible]);

  if (isOverOthers) return visible && <FullWindowOverlay>{props.children}</FullWindowOverlay>;
  return <Modal statusBarTranslucent navigationBarTranslucent {...props} />;
};

/** Android has nothing of the kind: see `tellOverModal`. */
export const Overlay: OverlayType = ({ children }) =>
  Platform.OS === 'ios' ? (
    <FullWindowOverlay unstable_accessibilityContainerViewIsModal={false}>{children}</FullWindowOverlay>
  ) : (
    children
  );

/** Where an open modal would cover an overlay, the system tells in its place. Answers whether it did. */
export function tellOverModal(message: string): boolean {
  if (Platform.OS !== 'android' || openModals === 0) return false;
  ToastAndroid.show(message, ToastAndroid.LONG);
  return true;
}
