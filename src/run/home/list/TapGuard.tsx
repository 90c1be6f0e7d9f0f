import { StyleSheet, View } from 'react-native';

/** Lies over a card and takes its taps; the list still scrolls. */
export const TapGuard = () => <View collapsable={false} style={StyleSheet.absoluteFill} />;
