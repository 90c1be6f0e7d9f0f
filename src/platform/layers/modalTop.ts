import { createContext } from 'react';

/**
 * How far below the screen's top the modal around a view begins. An iPhone's page sheet leaves room there, and
 * `measureInWindow` counts from the sheet's own top.
 */
export const ModalTop = createContext({ current: 0 });
