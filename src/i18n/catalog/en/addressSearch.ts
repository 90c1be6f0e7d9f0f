export const addressSearch = {
  detailsFailed: 'Could not fetch location details.',
  googleUnavailable: "Couldn't reach Google",
  limit: 'Daily limit reached',
  limitBody:
    'Address search allows so many searches a day, and you have used them all. It works again tomorrow.',
  missingKey: 'The Google Places API key is missing on this build.',
  nearbyFirstHint: 'Nearby first — type the full address for anywhere else',
  noMatches: 'No matches',
  noMatchesBody: 'Try a shorter search or use the typed address.',
  noMatchesShorter: 'Try a shorter search.',
  placeholder: 'Enter address...',
  poweredByGoogle: 'Powered by Google',
  rejected: 'Search service unavailable',
  rejectedBody:
    "Google's address service rejected the request. Try again in a moment, or type the address manually.",
  title: 'Search Address',
  unavailable: 'Address search unavailable',
  useTyped: 'Use typed address',
};
