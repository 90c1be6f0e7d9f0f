import { createContext, useContext, useEffect, useRef } from 'react';
import { Modal, Platform } from 'react-native';
import { FullWindowOverlay } from 'react-native-screens';
import type { ModalLayer as Layer, Overlay as OverlayType } from './types';

/** For modals that may open while a screen shows another: iOS refuses that to the usual ones. */
export const OverOtherModals = createContext(false);

export const ModalLayer: Layer = (props) => {
  const { visible = true, onDismiss } = props;
  const isOverOthers = useContext(OverOtherModals) && Platform.OS === 'ios';
  const wasVisible = useRef(false);
  const tellsItself = Platform.OS === 'ios' && !isOverOthers;

  useEffect(() => {
    if (wasVisible.current && !visible && !tellsItself) onDismiss?.();
    wasVisible.current = visible;
    // eslint-disable-next-line react/exhaustive-deps -- only closing counts, whoever listens by then
  }, [visible]);

  if (isOverOthers) return visible && <FullWindowOverlay>{props.children}</FullWindowOverlay>;
  return <Modal statusBarTranslucent navigationBarTranslucent {...props} />;
};

/** Android has nothing of the kind: there an open modal covers it. */
export const Overlay: OverlayType = ({ children }) =>
  Platform.OS === 'ios' ? (
    <FullWindowOverlay unstable_accessibilityContainerViewIsModal={false}>{children}</FullWindowOverlay>
  ) : (
    children
  );
