export const weather = {
  chipA11y: 'Weather: {condition}, {temp}. Tap for the day in detail.',
  highLow: 'High {high} · Low {low}',
  rainHint: '{pct} chance of rain. Move the pending jobs and tell the clients.',
  rainShort: '{pct} rain',
};
