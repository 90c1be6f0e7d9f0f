import type { ComponentType } from 'react';

interface Props {
  url: string;
  /**
   * In the phone app, this is called before the page opens another address, and false prevents that. In a browser, it
   * is called after an address of our own site has opened, and the result is ignored.
   */
  mayOpen: (url: string) => boolean;
  onFail: () => void;
}

/** Shows another site's page inside the app. */
export type WebPage = ComponentType<Props>;
