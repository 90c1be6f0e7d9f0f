/** Loads the members' screens, and all that only these import: most of the app's code. */
export async function loadNavigator() {
  if (!('groupBy' in Map)) await import('@/platform/olderBrowsers');
  return (await import('./Navigator')).Navigator;
}
