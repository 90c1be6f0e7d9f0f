export const clientPage = {
  accept: 'Accept',
  acceptUnconfirmed: "We couldn't confirm your acceptance. Check your connection and try again.",
  autopayLinkClosed:
    'This AutoPay link has been used or has expired. To set AutoPay up, or to change your card or bank account, ask the business for a new link.',
  autopaySaved: 'Thank you. Your AutoPay details are saved, and you can close this page.',
  autopayUnavailable: "AutoPay can't be set up at the moment. Try again later, or ask the business.",
  download: 'Download PDF',
  loadFailed: "This page couldn't be loaded. Check your connection and try again.",
  notFoundHint: 'Check that you have the whole link, or ask the business to send it again.',
  notFoundTitle: "This link isn't valid",
  payFailed: "The payment page couldn't be opened. Try again in a moment.",
  payNow: 'Pay Now',
  photo: 'Photo {number}',
  photos: 'Photos',
  quoteChanged: 'This quote was just changed. Read it again before you accept it.',
  refreshFailed: 'This page may be out of date. Reload it to see the latest.',
};
