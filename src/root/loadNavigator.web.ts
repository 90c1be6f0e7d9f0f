/** Loads the members' screens, and all that only these import: most of the app's code. */
export const loadNavigator = async () => (await import('./Navigator')).Navigator;
