import type { ComponentType } from 'react';

interface Props {
  url: string;
  /**
   * Called before the page opens another address; false prevents that. A browser calls it only afterwards, and only for
   * our own site's addresses.
   */
  mayOpen: (url: string) => boolean;
  onFail: () => void;
}

/** Shows another site's page inside the app. */
export type WebPage = ComponentType<Props>;
