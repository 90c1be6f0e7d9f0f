import { createContext, useState } from 'react';
import { createPortal } from 'react-dom';
import { Modal } from 'react-native';
import type { ModalLayer as Layer, Overlay as OverlayType } from './types';

export const OverOtherModals = createContext(false);

// The one made last lies on top, so each opening makes a new one.
export const ModalLayer: Layer = (props) => {
  const { visible = true } = props;
  const [seen, setSeen] = useState({ visible, openings: 0 });
  if (seen.visible !== visible) setSeen({ visible, openings: seen.openings + (visible ? 1 : 0) });
  return <Modal {...props} key={seen.openings} />;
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
