import { useEffect } from 'react';
import { Linking } from 'react-native';
import { navigationRef } from './ref';

/** Opens the gallery when the app was started at an address that ends in "?gallery". Nothing else leads there. */
export function useOpenGalleryAtStart(hasGallery: boolean): void {
  useEffect(() => {
    if (!hasGallery) return;
    void Linking.getInitialURL().then((address) => {
      if (address?.endsWith('?gallery') && navigationRef.isReady()) navigationRef.navigate('Gallery');
    });
  }, [hasGallery]);
}
