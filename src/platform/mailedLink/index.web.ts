import type { TakeMailedLink } from './types';

export const takeMailedLink: TakeMailedLink = () => {
  const { hash } = window.location;
  if (!/[#&](access_token|error)=/.test(hash)) return null;
  window.history.replaceState(null, '', window.location.pathname);
  return hash;
};
