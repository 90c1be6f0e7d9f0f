export const yourPlan = {
  buyPack: 'Buy for {price}',
  checking: 'Checking your payment…',
  creditsLeft: { one: '{count} credit left', other: '{count} credits left' },
  creditsTitle: 'SMS credits',
  noPack:
    "Extra credits aren't sold in your region right now. Your monthly credits start again with the new month.",
  notHere: "We can't text clients in your country yet, so there is nothing to buy.",
  notOpen: "Texts to your clients aren't open for your business yet, so there is nothing to buy.",
  openFailed:
    'We could not open the plan page for this store. Your account is unchanged. Check your connection and try again.',
  ownerOnly: 'Only the owner of the business can buy SMS credits.',
  packPaid: 'Thank you. Your credits have arrived.',
  packTerms: "Yours for {days} days. They are used once the month's own credits are gone.",
  packTitle: '{credits} extra credits',
  packUnconfirmed:
    "We can't confirm the payment yet. If it went through, the credits arrive by themselves: look here again before you buy more.",
  packUnpaid: "Nothing was bought, and you haven't been charged.",
  textsOff:
    'Texts to your clients are turned off. Turn them on in the settings before you buy more credits: some are included each month.',
  textsWebsite: 'Manage extra SMS credits',
  textsWebsiteNote:
    'Opens the Tavrel website in your browser. Sign in to review the available pack before buying.',
};
