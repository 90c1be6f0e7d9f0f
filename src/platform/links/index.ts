import { Linking, Platform } from 'react-native';
import { forIphone } from './forIphone';
import type { Links } from './types';

export const links: Links = {
  canOpen: (url) => Linking.canOpenURL(url),
  async open(url) {
    await Linking.openURL(Platform.OS === 'ios' ? forIphone(url) : url);
  },
  openSettings: () => Linking.openSettings(),
};
