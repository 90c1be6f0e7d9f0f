import { createContext } from 'react';

/**
 * The distance from the top of the screen to the modal that contains a view. `measureInWindow` doesn't include it for
 * an iPhone's page sheet, which begins lower.
 */
export const ModalTopOffset = createContext({ current: 0 });
