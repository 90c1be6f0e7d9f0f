/** Where the phone was at a time. */
export interface Fix {
  latitude: number;
  longitude: number;
  /** In metres. */
  accuracy: number | null;
  /** In metres per second. */
  speed: number | null;
  timestamp: number;
}

/** "granted" means at all times, also in the background. */
export type LocationPermission = 'granted' | 'foreground-only' | 'denied';

export interface BackgroundLocation {
  /** Asks the user nothing. */
  readPermission: () => Promise<LocationPermission>;
  /** Asks for location while the app is in use, and once that is granted, for location all the time. */
  askPermission: () => Promise<LocationPermission>;
  /** The phone's own switch, for all apps. */
  isSwitchedOn: () => Promise<boolean>;
  /** Resolves at once, with null if the phone knows no position that is recent enough. */
  lastFix: (maxAgeMs: number) => Promise<Fix | null>;
  /** Measures to about ten metres, which may take long. */
  currentFix: () => Promise<Fix>;
}
