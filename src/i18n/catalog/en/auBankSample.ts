export const auBankSample = {
  account: 'Sample business account ··4821. {count} fictional transactions imported.',
  badge: 'Interactive sample · AUD',
  chooseBank: 'Choose the sample bank',
  confirm: 'Confirm sample match',
  connect: 'Connect sample bank',
  connectBody: 'Try connecting, matching a payment and Undo. No bank login or real connection is needed.',
  connected: 'Redgum Bank · sample connected',
  connectTitle: 'Start with a sample bank',
  consentBody:
    'A real connection asks you to review what your bank shares and for how long. Here, importing only creates sample data in this screen. It grants no consent and shares nothing.',
  consentTitle: 'Preview sharing bank transactions',
  continue: 'Continue with Redgum Bank',
  disconnect: 'Simulate consent expiry',
  disconnectBody:
    'When bank consent expires, imports stop and retained payments can still be reviewed. This simulates expiry, not Disconnect, which removes imported bank transactions.',
  disconnected: 'Sample consent expired',
  fictionalBank:
    'Redgum Bank is fictional. This is not the consent screen that you’ll see when you link a real bank.',
  historyBody:
    'This payment predates the sample connection. Even with an invoice reference, it waits for you to confirm.',
  import: 'Import sample transactions',
  next: 'Import next sample payment',
  nextBody:
    'Confirm the payment from Jess, then import another. With Remember this payer on, the next payment can match the same client by itself. Without it, the sample asks again.',
  nextImported: 'Next sample payment imported',
  nextTitle: 'What happens next time?',
  notice:
    'Fictional payments and invoices. Every action stays in this sample; your real records are untouched. Leaving this screen resets it.',
  reset: 'Reset sample',
  retainedFeed: 'No active bank connection. Any retained payments are shown below.',
  simulated: 'Simulated connection',
  summary: '{amount} matched across {count} sample payments',
  summaryBody:
    'An invoice reference matched automatically. Two clients owe the same amount, so that payment needs your choice. Undo stays available.',
  title: 'See your payments match',
};
