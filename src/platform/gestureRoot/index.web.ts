// Browsers need no such root, and its package is large.
export { View as GestureRoot } from 'react-native';
