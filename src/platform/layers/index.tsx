import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react';
import { Dimensions, Modal, Platform, StyleSheet, ToastAndroid, View } from 'react-native';
import { FullWindowOverlay } from 'react-native-screens';
import { ModalTopOffset } from './modalTopOffset';
import type { ModalLayer as Layer, OpenSystemSheet, Overlay as OverlayType } from './types';
import { SurroundingModal, takeTurn, useTurn } from './useTurn';

/**
 * For modals that may open while any other is shown. On iOS, an ordinary modal has to be rendered inside the other one.
 */
export const OverOtherModals = createContext(false);

let openModals = 0;
export const isModalOpen = (): boolean => openModals > 0;

/** A little longer than the slide with which iOS takes a modal away. */
const SLIDE_MS = 600;

export const ModalLayer: Layer = (props) => {
  const isOverOthers = useContext(OverOtherModals) && Platform.OS === 'ios';
  // iOS drops a modal that opens while another is closing, and React Native never tries again.
  const takesTurns = Platform.OS === 'ios' && !isOverOthers;
  const { inside, ...turn } = useTurn(props, { takesTurns, isStacked: takesTurns, unmountMs: SLIDE_MS });
  const [hasCome, setHasCome] = useState(false);
  if (hasCome && !turn.visible) setHasCome(false);
  // When a screen is left or the session ends, React takes away an open modal and the one inside it at once. iOS would
  // keep the outer one for good, empty, unless the inner one goes without an animation.
  const isInAnother = useContext(SurroundingModal).id !== undefined;
  const animationType = takesTurns && isInAnother && hasCome ? 'none' : props.animationType;

  useEffect(() => {
    if (!turn.visible) return;
    openModals += 1;
    return () => void (openModals -= 1);
  }, [turn.visible]);

  if (isOverOthers) return turn.visible && <FullWindowOverlay>{props.children}</FullWindowOverlay>;
  const isSheet = Platform.OS === 'ios' && props.presentationStyle === 'pageSheet';
  return (
    <Modal
      statusBarTranslucent
      navigationBarTranslucent
      {...props}
      {...turn}
      animationType={animationType}
      onShow={(event) => {
        setHasCome(true);
        void turn.onShow?.(event);
      }}
    >
      <SurroundingModal value={inside}>
        {isSheet ? (
          <Sheet>{props.children}</Sheet>
        ) : (
          <ModalTopOffset value={AT_THE_TOP}>{props.children}</ModalTopOffset>
        )}
      </SurroundingModal>
    </Modal>
  );
};

export const openSystemSheet: OpenSystemSheet = (open) =>
  Platform.OS === 'ios' ? takeTurn(open, SLIDE_MS) : open();

const AT_THE_TOP = { current: 0 };

/** A page sheet ends at the screen's lower edge, so its height tells where it begins. */
function Sheet({ children }: { children: ReactNode }) {
  const top = useRef(0);
  return (
    <View
      style={styles.sheet}
      onLayout={({ nativeEvent }) => {
        top.current = Dimensions.get('window').height - nativeEvent.layout.height;
      }}
    >
      <ModalTopOffset value={top}>{children}</ModalTopOffset>
    </View>
  );
}

const styles = StyleSheet.create({ sheet: { flex: 1 } });

/** On Android, an open modal covers the children: see `tellOverModal`. */
export const Overlay: OverlayType = ({ children }) =>
  Platform.OS === 'ios' ? (
    <FullWindowOverlay unstable_accessibilityContainerViewIsModal={false}>{children}</FullWindowOverlay>
  ) : (
    children
  );

/** If an open modal would cover an `Overlay`, shows the message as a toast of the system. Returns whether it did. */
export function tellOverModal(message: string): boolean {
  if (Platform.OS !== 'android' || openModals === 0) return false;
  ToastAndroid.show(message, ToastAndroid.LONG);
  return true;
}
