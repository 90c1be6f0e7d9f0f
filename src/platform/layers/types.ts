import type { ReactNode } from 'react';
import type { ModalProps } from 'react-native';

/**
 * React Native's modal with more guarantees. A later modal lies on top, `onDismiss` is called on every system, and the
 * system's bars are covered. One tap may close a modal and open the next. On iOS, a modal waits while another is open,
 * unless it is rendered inside that one or `OverOtherModals`.
 */
export type ModalLayer = (props: ModalProps) => ReactNode;

/**
 * Opens a sheet of the system, such as a picker. Where a modal is closing, iOS would never show it and never answer, and
 * it would drop a modal that opens while the sheet closes.
 */
export type OpenSystemSheet = <Answer>(open: () => Promise<Answer>) => Promise<Answer>;

/** Draws over all else, on Android except for open modals. Touches go through where it is empty. */
export type Overlay = (props: { children: ReactNode }) => ReactNode;
