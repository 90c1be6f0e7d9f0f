import { Linking, Platform } from 'react-native';
import type { Links } from './types';

export const links: Links = {
  canOpen: (url) => Linking.canOpenURL(url),
  async open(url) {
    // After "?body=" an iPhone may open an empty text.
    await Linking.openURL(Platform.OS === 'ios' ? url.replace(/^(sms:[^?]*)\?body=/, '$1&body=') : url);
  },
  openSettings: () => Linking.openSettings(),
};
