import { Component, type ReactNode } from 'react';
import { View } from 'react-native';

/** Draws its pins as plain views, so that what they hold is checked too. */
export default class MapView extends Component<{ children?: ReactNode; onMapReady?: () => void }> {
  override componentDidMount(): void {
    this.props.onMapReady?.();
  }
  fitToCoordinates(): void {}
  animateToRegion(): void {}
  override render(): ReactNode {
    return <View>{this.props.children}</View>;
  }
}

export const Marker = View;
export const Polyline = View;
export const PROVIDER_GOOGLE = 'google';
