export interface Licence {
  packages: string;
  text: string;
}

/** Of all packages in the bundle. `metro.config.cjs` puts them in here, so tests have none. */
export const licences: Licence[] = [];
