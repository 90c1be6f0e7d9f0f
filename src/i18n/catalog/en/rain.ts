export const rain = {
  couldNotCalculatePlan: 'Could not calculate plan: {message}',
  couldNotLoadSchedule: "Couldn't load your schedule — give it a second and try again.",
  couldNotReadSchedule: "Couldn't read your existing schedule: {message}",
  onlineRequiredAutoCalc: 'I need internet to check your schedule.',
  onlineRequiredPushBack: 'Push Back needs internet to update your schedule.',
  onlineRequiredTitle: 'Online Required',
  routeHint: 'Tap a day to re-sort for the shortest drive.',
  stillWakingUp: 'Still waking up — give it a second and try again.',
};
