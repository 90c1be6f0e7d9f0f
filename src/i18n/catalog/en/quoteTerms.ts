/** Quotes without a price, the terms of quotes, and the length of a job. */
export const phase4 = {
  lengthRequired: 'Enter how many minutes this job takes.',
  otherJobChanges: 'Date, repeat, photos and more',
  quoteSignatureSetting: 'Ask clients to type their name to accept',
  quoteTermsHint: 'Added to each new quote. You can change them before sending.',
  quoteTermsPlaceholder: 'Type the terms clients should see with a quote',
  quoteTermsTitle: 'Default quote terms',
  termsSaved: 'Quote terms saved.',
  termsSaveFailed: 'Could not save quote terms. Try again.',
  termsUnavailable: 'Quote terms are not ready in this region yet.',
  zeroQuoteConfirm: 'Send or save this {symbol}0 quote?',
  zeroQuoteTitle: 'No price',
  zeroQuoteYes: 'Yes, {symbol}0',
};
