import { createContext, useContext, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { Modal, type ModalProps } from 'react-native';
import { refocusIfLost } from '../focus';
import { openModals } from './openModals';
import type { ModalLayer as Layer, OpenSystemSheet, Overlay as OverlayType } from './types';
import { useTurn } from './useTurn';

export const OverOtherModals = createContext(false);

export const isModalOpen = (): boolean => openModals.count() > 0;

export const ModalLayer: Layer = (props) => {
  useWayBack(props);
  // Modals take turns: a closing modal gives the focus back, and would take it from the next modal's field.
  const { visible, onDismiss } = useTurn(props, {
    takesTurns: !useContext(OverOtherModals),
    unmountMs: 0,
  });
  // The modal that was mounted last lies on top, so a modal is mounted anew each time it opens.
  const [seen, setSeen] = useState({ visible, openings: 0 });
  if (seen.visible !== visible) setSeen({ visible, openings: seen.openings + (visible ? 1 : 0) });
  const [shown, setShown] = useState<number>();
  return (
    <Modal
      {...props}
      visible={visible}
      onShow={(event) => {
        setShown(seen.openings);
        void props.onShow?.(event);
      }}
      onDismiss={onDismiss}
      key={seen.openings}
    >
      {shown === seen.openings ? <FocusKeeper /> : null}
      {props.children}
    </Modal>
  );
};

/**
 * Moves the focus into the modal. React Native would give it to the first view that can take it, mostly the invisible
 * one behind the modal.
 */
function FocusKeeper() {
  useEffect(() => {
    refocusIfLost();
    return refocusIfLost;
  }, []);
  return null;
}

/** Makes the browser's Back close the modal, even while it is still waiting to open. */
function useWayBack({ visible: isOpen = true, onRequestClose }: ModalProps): void {
  // The open modal with the highest number is on top. The number is taken during the render, which reaches the outer
  // modal first. Effects run for the inner modal first, and would give the outer one the higher number.
  const [seen, setSeen] = useState({ isOpen: false, number: 0 });
  if (seen.isOpen !== isOpen) setSeen({ isOpen, number: openModals.nextNumber() });
  const close = useEffectEvent(() => void onRequestClose?.({} as never));
  useLayoutEffect(
    () => (isOpen ? openModals.add(seen.number, () => close()) : undefined),
    [isOpen, seen.number],
  );
}

const OVER_MODALS = 10_000;

export const Overlay: OverlayType = ({ children }) =>
  createPortal(
    <div style={{ position: 'fixed', inset: 0, zIndex: OVER_MODALS, display: 'flex', pointerEvents: 'none' }}>
      {children}
    </div>,
    document.body,
  );

/** At once: browsers open a picker only within the tap. */
export const openSystemSheet: OpenSystemSheet = (open) => open();

/** In browsers, no modal covers an overlay. */
export const tellOverModal = (_message: string): boolean => false;
