export const bell = {
  allClear: 'Nothing needs you right now.',
  needsYou: 'Needs you',
  noNotes: 'No updates yet.',
  title: 'Alerts',
  view: 'View',
  visitGone: "{client}'s visit on {date} was removed: {own}",
};
