import type { ReactNode } from 'react';
import type { ModalProps } from 'react-native';

/**
 * React Native's modal with more guarantees. A later modal lies on top, `onDismiss` is called on every system, and the
 * system's bars are covered. A modal that opens while others are closing waits for them, so one tap may close a modal
 * and open the next. On iOS, it also waits for an open modal, unless it is rendered inside that modal.
 */
export type ModalLayer = (props: ModalProps) => ReactNode;

/** Draws over all else, open modals too. Touches go through where it is empty. */
export type Overlay = (props: { children: ReactNode }) => ReactNode;
