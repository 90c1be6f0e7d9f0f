import type { ComponentType } from 'react';

interface Props {
  url: string;
  /** Asked before the page moves on: false keeps it where it is. A browser tells only of our own site's addresses. */
  mayOpen: (url: string) => boolean;
  /** The page could not be loaded. */
  onFail: () => void;
}

/** A page of others inside the app. */
export type WebPage = ComponentType<Props>;
