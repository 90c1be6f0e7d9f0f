import type { SitePage } from './types';

export const sitePage: SitePage = {
  address: () => null,
  setTitle: () => {},
  goTo: () => {},
  rename: () => {},
  stepTo: () => {},
  onStep: () => () => {},
  keep: () => {},
  kept: () => null,
  print: () => {},
  printWhole: () => {},
  onReturn: () => () => {},
};
