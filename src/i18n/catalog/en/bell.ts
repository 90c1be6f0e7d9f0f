export const bell = {
  allClear: 'Nothing needs you right now.',
  needsYou: 'Needs you',
  noNotes: 'No updates yet.',
  title: 'Alerts',
  strayPayment: "{client}'s online payment of {amount} fits no invoice. Settle it with them.",
  view: 'View',
  visitGone: "{client}'s visit on {date} was removed: {own}",
};
