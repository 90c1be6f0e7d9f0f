import type { ReactNode } from 'react';
import type { ModalProps } from 'react-native';

/**
 * React Native's modal with a few promises more: one that opens later lies on top, `onDismiss` comes on
 * every system, and it covers the system's bars. One that opens while others are closing waits for them, so a
 * tap may close one and open the next without a pause of its own. On iOS it also waits for an open one, unless
 * it stands inside that.
 */
export type ModalLayer = (props: ModalProps) => ReactNode;

/** Draws over all else, open modals too. Touches go through where it is empty. */
export type Overlay = (props: { children: ReactNode }) => ReactNode;
