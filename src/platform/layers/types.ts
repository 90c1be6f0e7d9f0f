import type { ReactNode } from 'react';
import type { ModalProps } from 'react-native';

/**
 * React Native's modal with more guarantees. A later modal lies on top, `onDismiss` is called on every system, and the
 * system's bars are covered. A modal that opens while others are closing waits for them, so a tap may close one and
 * open the next without a pause. On iOS it also waits for an open one, unless it is rendered inside that.
 */
export type ModalLayer = (props: ModalProps) => ReactNode;

/** Draws over all else, open modals too. Touches go through where it is empty. */
export type Overlay = (props: { children: ReactNode }) => ReactNode;
