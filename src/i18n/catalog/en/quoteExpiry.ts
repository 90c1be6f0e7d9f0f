export const quoteExpiry = {
  acceptedWhileEditing:
    'This quote changed while you were editing it (the client may have just accepted it), so nothing was saved. Close it and open it again.',
  days: '{days} days',
  expired: 'Expired',
  expiredOn: 'Expired {date}',
  keepDate: 'Until {date}',
  noExpiry: 'No expiry',
  redatedNotSent: "New date saved (valid until {date}), but the email didn't go. Open the quote to send it.",
  redatedUnconfirmed:
    "New date saved (valid until {date}). We couldn't confirm the email went out. It may have. Check the client's messages before sending it again.",
  redateFailed: "Couldn't change the date. Check your connection and try again.",
  resendConfirmBody: 'It goes to {name} ({email}) by email now, valid until {date}.',
  resendConfirmBodyNoEmail: 'It goes to {name} by email now, valid until {date}.',
  resendConfirmButton: 'Resend',
  resendConfirmTitle: 'Resend this quote?',
  resendNewDate: 'Resend with a new date',
  resentNewDate: 'Sent again. Valid until {date}.',
  saveFailed: "Couldn't save how long the quote is valid. Nothing was sent.",
  settingHint:
    "Pre-sets 'Valid for' on new quotes. After the date the client can't accept it online. You can still resend it with a new date.",
  settingSaved: 'Saved',
  settingSaveFailed: "Couldn't save. Check your connection and try again.",
  settingTitle: 'Quotes are valid for',
  validFor: 'Valid for',
  validUntil: 'Valid until {date}',
};
