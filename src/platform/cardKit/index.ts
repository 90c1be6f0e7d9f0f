import { TurboModuleRegistry } from 'react-native';
import type { FindCardKit } from './types';

/** The processor's package throws when it is loaded without its native module, so it is loaded only after the check. */
export const findCardKit: FindCardKit = () =>
  TurboModuleRegistry.get('StripeSdk')
    ? (require('./stripeKit') as typeof import('./stripeKit')).stripeKit
    : null;
