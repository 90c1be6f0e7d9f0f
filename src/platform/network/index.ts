import NetInfo from '@react-native-community/netinfo';
import type { Network } from './types';

export const network: Network = {
  read: () => NetInfo.fetch(),
  subscribe: (listener) => NetInfo.addEventListener(listener),
};
