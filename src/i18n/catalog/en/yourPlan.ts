export const yourPlan = {
  openFailed:
    'We could not open the plan page for this store. Your account is unchanged. Check your connection and try again.',
  textsWebsite: 'Manage extra SMS credits',
  textsWebsiteNote:
    'Opens the Tavrel website in your browser. Sign in to review the available pack before buying.',
};
