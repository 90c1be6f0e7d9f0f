import type { FindGallery } from './types';

export const findGallery: FindGallery = () => null;
