import { createContext, useContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { Modal } from 'react-native';
import type { ModalLayer as Layer, Overlay as OverlayType } from './types';
import { useTurn } from './useTurn';

export const OverOtherModals = createContext(false);

export const ModalLayer: Layer = (props) => {
  // A modal that has closed hands the focus back, and would take it from a field of the next one.
  const { visible, onDismiss } = useTurn(props, {
    takesTurns: !useContext(OverOtherModals),
    unmountMs: 0,
  });
  // The one made last lies on top, so each opening makes a new one.
  const [seen, setSeen] = useState({ visible, openings: 0 });
  if (seen.visible !== visible) setSeen({ visible, openings: seen.openings + (visible ? 1 : 0) });
  return <Modal {...props} visible={visible} onDismiss={onDismiss} key={seen.openings} />;
};

const OVER_MODALS = 10_000;

export const Overlay: OverlayType = ({ children }) =>
  createPortal(
    <div style={{ position: 'fixed', inset: 0, zIndex: OVER_MODALS, display: 'flex', pointerEvents: 'none' }}>
      {children}
    </div>,
    document.body,
  );

/** Nothing covers an overlay here. */
export const tellOverModal = (_message: string): boolean => false;
