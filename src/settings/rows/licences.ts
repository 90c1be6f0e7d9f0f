interface Licence {
  packages: string;
  text: string;
}

/** `metro.config.cjs` puts the list here, as only the bundler knows which packages the app ships. */
export const LICENCES = 'LICENCES OF THE BUNDLE' as unknown as readonly Licence[];
