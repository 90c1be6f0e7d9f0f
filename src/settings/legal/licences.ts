export interface Licence {
  packages: string;
  text: string;
}

/** `metro.config.cjs` fills in the licences of all bundled packages. Unit tests have none. */
export const licences: Licence[] = [];
