import type { SyntheticEvent } from 'react';
import type { WebPage as WebPageType } from './types';

export const WebPage: WebPageType = ({ url, mayOpen, onFail }) => (
  <iframe
    title={new URL(url).host}
    src={url}
    sandbox="allow-forms allow-scripts allow-same-origin"
    style={{ flex: 1, border: 0 }}
    onLoad={(event) => tellAddress(event, mayOpen)}
    onError={onFail}
  />
);

function tellAddress(
  { currentTarget }: SyntheticEvent<HTMLIFrameElement>,
  mayOpen: (url: string) => boolean,
) {
  try {
    mayOpen(currentTarget.contentWindow!.location.href);
  } catch {
    // The address of another site's page can't be read.
  }
}
