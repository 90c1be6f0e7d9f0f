import type { SitePage } from './types';

export const sitePage: SitePage = {
  address: () => null,
  setTitle: () => {},
  goTo: () => {},
  rename: () => {},
  print: () => {},
  printWhole: () => {},
  onReturn: () => () => {},
};
