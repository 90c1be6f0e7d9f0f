import type * as native from 'react-native-svg';

// Browsers have these elements.
export const Svg = 'svg' as unknown as typeof native.Svg;
export const Path = 'path' as unknown as typeof native.Path;
export const Rect = 'rect' as unknown as typeof native.Rect;
